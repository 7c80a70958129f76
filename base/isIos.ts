export function isIos(): boolean {
  // A tablet presents itself as a desktop, but has touch events.
  const disguised = navigator.userAgent.includes("Mac") && "ontouchend" in document;
  return disguised || /^iP(ad|hone|od)( Simulator)?$/.test(navigator.platform);
}
