// Foreign markup stays in the document of a template element, where no script runs and no picture loads.

/** What a form lists by name. */
const NAMED_IN_FORMS = ["button", "fieldset", "img", "input", "object", "output", "select", "textarea"]
  .map((tag) => `${tag}:is([name], [id])`)
  .join();

export function htmlToFragment(html: string): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = html;
  const { content } = template;
  if (!content.querySelector("form")) return content;
  // A field hides the form's own property of the same name: one named "nextSibling" sends whoever walks the tree in a
  // circle.
  for (const element of content.querySelectorAll(NAMED_IN_FORMS)) {
    element.removeAttribute("name");
    element.removeAttribute("id");
  }
  return content;
}

export function fragmentToHtml(fragment: DocumentFragment): string {
  const template = document.createElement("template");
  template.content.append(fragment.cloneNode(true));
  return template.innerHTML;
}

export function isElement(node: Node | null | undefined): node is HTMLElement {
  return node?.nodeType === Node.ELEMENT_NODE;
}

export function removeAll(root: ParentNode, selector: string): void {
  for (const element of root.querySelectorAll(selector)) element.remove();
}
