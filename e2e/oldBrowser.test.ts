// A present browser stands for an older one: it lacks what that one lacks.
import { expect, inject, onTestFinished, test } from "vitest";
import { openBrowserClient } from "./testing/openBrowserClient.ts";
import { createAccount, signIn } from "./testing/signIn.ts";

async function openWithout(removal: string) {
  const client = await openBrowserClient(inject("serverUrl"));
  onTestFinished(() => client.dispose());
  await client.page.addInitScript(removal);
  await client.page.reload();
  return client.page;
}

test("the application opens in a browser of early 2023", async () => {
  const page = await openWithout(`
    for (const name of ["toReversed", "toSorted", "toSpliced", "with"]) delete Array.prototype[name];
    for (const name of ["canParse", "parse"]) delete URL[name];
    delete Element.prototype.checkVisibility;
    delete Response.json;
    globalThis.RegExp = new Proxy(RegExp, {
      construct(Type, [pattern, flags = ""]) {
        if (flags.includes("v")) throw new SyntaxError("Invalid flags");
        return new Type(pattern, flags);
      },
    });`);
  await signIn(page, await createAccount());
  expect(await page.evaluate("Boolean(Brindle) && document.body.checkVisibility()")).toBe(true);
});

test("a browser that is too old says so", async () => {
  const page = await openWithout("delete IDBFactory.prototype.databases;");
  expect(await page.getByRole("alert").textContent()).toMatch(/^This browser is too old/);
});
