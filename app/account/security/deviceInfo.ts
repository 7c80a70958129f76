import UAParser from "ua-parser-js";

function words(...parts: (string | undefined)[]): string {
  return parts.filter(Boolean).join(" ");
}

/** The operating system and its version. */
export function getOsInfo(): string {
  const { name, version } = new UAParser().getOS();
  return words(name, version);
}

/** The browser and its full version. */
export function getBrowserInfo(): string {
  const { name, version } = new UAParser().getBrowser();
  return words(name, version);
}

/** The name under which the account's list of devices shows this one. */
export function getDeviceName(): string {
  const parser = new UAParser();
  return words(parser.getOS().name, parser.getBrowser().name);
}

export function getDeviceType(): string {
  return words(getOsInfo(), getBrowserInfo());
}
