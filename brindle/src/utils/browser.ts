/** Or another browser with its engine. An application's own view of a page doesn't name Safari. */
export function isSafari(): boolean {
  const agent = navigator.userAgent.toLowerCase();
  return agent.includes("applewebkit") && !agent.includes("chrome");
}
