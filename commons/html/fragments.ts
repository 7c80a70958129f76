// Foreign markup stays in the document of a template element, where no script runs and no picture loads.

export function htmlToFragment(html: string): DocumentFragment {
  const template = document.createElement("template");
  template.innerHTML = html;
  return template.content;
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
