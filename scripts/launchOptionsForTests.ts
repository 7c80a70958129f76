import { findChromium } from "./findChromium.mjs";

const DISABLED_FEATURES = [
  // Every window would load pages for an address bar, and a spare process. That costs more than many a test.
  "WebUIOmniboxPopup",
  "WebUIOmniboxAimPopup",
  "PreloadTopChromeWebUI",
  "SpareRendererForSitePerProcess",
  // Chromium reads only the last such switch, so these repeat what Playwright turns off.
  "AimEnabled",
  "AvoidCorsURLLoaderRestartOnRedirect",
  "AvoidUnnecessaryBeforeUnloadCheckSync",
  "DestroyProfileOnBrowserClose",
  "HttpsFirstBalancedModeAutoEnable",
  "HttpsUpgrades",
  "LensOverlay",
  "MediaRouter",
  "NetworkTimeServiceQuerying",
  "OptimizationHints",
  "PaintHolding",
  "SuppressFullscreenFromUnfocusedView",
  "ThirdPartyStoragePartitioning",
];

/** How Playwright is to start the installed Chromium. */
export function launchOptionsForTests(...switches: string[]): { executablePath: string | undefined; args: string[] } {
  return { executablePath: findChromium(), args: [`--disable-features=${DISABLED_FEATURES.join(",")}`, ...switches] };
}
