type Fields = Record<string, unknown>;

/**
 * The text of a co-edited note's document, a line per block in reading order, table cells and code lines included.
 * Clients write documents, so nothing of their form is taken for granted.
 */
export function documentLines(document: unknown): { lines: string[]; startsWithTitle: boolean } {
  const containers = fieldsOf(document);
  const lines: string[] = [];
  const visited = new Set<unknown>();
  const waiting = listOf(containers.blocks).toReversed();
  const first = fieldsOf(waiting.at(-1));

  while (waiting.length > 0) {
    const block = fieldsOf(waiting.pop());
    lines.push(listOf(block.text).map(runText).join(""));
    for (const id of listOf(block.children).toReversed()) {
      if (typeof id !== "string" || visited.has(id)) continue;
      visited.add(id);
      for (const child of listOf(containers[id]).toReversed()) waiting.push(child);
    }
  }
  return { lines, startsWithTitle: first.heading === 1 };
}

/**
 * An inline box, such as a mention, has a placeholder as its text and its words in its attributes. A line break may have
 * none, and must still part the words around it.
 */
function runText(run: unknown): string {
  const { insert, attributes } = fieldsOf(run);
  const { box, type, text, name } = fieldsOf(attributes);
  const words = box ? (text ?? name ?? (type === "br" ? " " : "")) : insert;
  return typeof words === "string" ? words : "";
}

function fieldsOf(value: unknown): Fields {
  return typeof value === "object" && value !== null ? (value as Fields) : {};
}

function listOf(value: unknown): unknown[] {
  return Array.isArray(value) ? value : [];
}
