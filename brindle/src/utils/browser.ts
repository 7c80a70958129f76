/** Or another browser with its engine. An application's own view of a page doesn't name Safari. */
export function isSafari(): boolean {
  const agent = navigator.userAgent.toLowerCase();
  return agent.includes("applewebkit") && !agent.includes("chrome");
}

export function isIos(): boolean {
  // A tablet presents itself as a desktop, but has touch events.
  const disguised = navigator.userAgent.includes("Mac") && "ontouchend" in document;
  return disguised || /^iP(ad|hone|od)( Simulator)?$/.test(navigator.platform);
}
