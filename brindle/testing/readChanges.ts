/** Each line with [+added] and [-deleted] text; a block that came or went has the sign before it. */
export function readChanges(root: ParentNode): string[] {
  const signOf = ({ classList }: Element, prefix: string) =>
    classList.contains(`${prefix}-new`) ? "+" : classList.contains(`${prefix}-deleted`) ? "-" : "";
  return [...root.querySelectorAll(".editor-block")].map((block) => {
    const runs = [...block.querySelectorAll(".text-element > span")].map((run) => {
      const sign = signOf(run, "style-history");
      return sign ? `[${sign}${run.textContent}]` : run.textContent;
    });
    return signOf(block, "history") + runs.join("");
  });
}
