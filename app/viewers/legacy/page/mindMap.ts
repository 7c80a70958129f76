import { once } from "es-toolkit";
import { type OutlineNode, readOutline } from "./outline.ts";
import { addStyle } from "./pageLook.ts";

const MAP_STYLE = `
orv-branch { position: relative; display: flex; align-items: center; width: max-content; padding: 4px 0; font-size: 14px; }
orv-topic { max-width: 260px; padding: 3px 10px; border: 1px solid #448aff80; border-radius: 8px; white-space: pre-wrap; }
orv-topic.completed { text-decoration: line-through; opacity: 0.6; }
main > orv-branch { margin: 16px auto; }
main > orv-branch > orv-topic { padding: 8px 16px; color: #fff; background: #2f6fdb; font-size: 16px; font-weight: 600; }
orv-twigs { position: relative; margin-left: 16px; }
orv-twigs > orv-branch { padding-left: 16px; }
orv-twigs::before, orv-twigs > orv-branch::before { content: ""; position: absolute; top: 50%; left: 0; width: 16px; border-top: 1px solid #448aff; }
orv-twigs::before { left: -16px; }
orv-twigs > orv-branch::after { content: ""; position: absolute; inset: 0 auto 0 0; border-left: 1px solid #448aff; }
orv-twigs > :first-child::after { top: 50%; }
orv-twigs > :last-child::after { bottom: 50%; }`;

const addMapStyle = once(() => addStyle(MAP_STYLE));

/** Elements of names of their own, which the note's styles don't reach. */
function drawBranch({ text, isDone, children }: OutlineNode): HTMLElement {
  const branch = document.createElement("orv-branch");
  const topic = branch.appendChild(document.createElement("orv-topic"));
  topic.textContent = text;
  topic.classList.toggle("completed", isDone);
  if (children.length > 0) branch.appendChild(document.createElement("orv-twigs")).append(...children.map(drawBranch));
  return branch;
}

/** The outline as a tree that grows to the right of its title. */
export function drawMindMap(title: string): HTMLElement {
  addMapStyle();
  return drawBranch({ text: title, isDone: false, children: readOutline() });
}
