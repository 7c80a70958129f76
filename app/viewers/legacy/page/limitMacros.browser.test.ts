import { expect, test } from "vitest";
import { limitMacros, type TexReader } from "./limitMacros.ts";

interface Typesetter extends TexReader {
  startup: { promise: Promise<void> };
  tex2svg: (tex: string) => Element;
}

test("macros that expand without measure end with an error, and others are drawn", async () => {
  const page = window as unknown as { MathJax: object };
  page.MathJax = { startup: { typeset: false }, options: { enableMenu: false } };
  const script = document.head.appendChild(document.createElement("script"));
  const loaded = new Promise((resolve) => script.addEventListener("load", resolve));
  script.src = "/packages/mathjax/es5/tex-svg-full.js";
  await loaded;
  const typesetter = page.MathJax as Typesetter;
  await typesetter.startup.promise;

  const honest = String.raw`\def\v#1{\mathbf{#1}}\v{x}+\ce{H2SO4}`;
  const hostile = String.raw`\def\a{${"x".repeat(2000)}}\def\b{${String.raw`\a`.repeat(50)}}\b\b\b\b`;
  const renew = limitMacros(typesetter);
  renew(honest.length + hostile.length);
  const problemIn = (tex: string) => typesetter.tex2svg(tex).querySelector("[data-mjx-error]")?.textContent;
  expect(problemIn(honest)).toBeUndefined();
  expect(typesetter.tex2svg(hostile).querySelector('[data-mjx-error*="too long"]')).not.toBeNull();
  renew(honest.length);
  expect(problemIn(honest)).toBeUndefined();
});
