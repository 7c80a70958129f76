import type { TestContext } from "vitest";

/** Disposes of it when the test ends. */
export async function opened<T extends { dispose(): void | Promise<void> }>(
  context: TestContext,
  opening: Promise<T>,
): Promise<T> {
  const resource = await opening;
  context.onTestFinished(() => resource.dispose());
  return resource;
}
