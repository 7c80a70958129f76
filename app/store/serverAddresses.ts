// Build settings, all empty by default: then the server that the shell names, or that serves the page, does it all.
const settings: Record<string, string | undefined> = import.meta.env;

function isPublicWebSite(): boolean {
  const domain = settings.VITE_WEB_SITE_DOMAIN;
  return !!domain && (location.hostname === domain || location.hostname.endsWith(`.${domain}`));
}

/** The account server for a sign-in that names none. */
export function getDefaultAsServerUrl(): string {
  const { isDesktopApp, isDev, defaultServerUrl } = window.orvApp;
  if (isDesktopApp) return settings.VITE_ACCOUNT_SERVER_URL || defaultServerUrl;
  if (isDev) return settings.VITE_TEST_ACCOUNT_SERVER_URL || defaultServerUrl;
  return (isPublicWebSite() && settings.VITE_ACCOUNT_SERVER_URL) || defaultServerUrl;
}

/** The site with the terms, the forgotten-password page and the sign-in pages of outside accounts. */
export function getWebSiteUrl(): string {
  return (
    (window.orvApp.isDev ? settings.VITE_TEST_WEB_SITE_URL : settings.VITE_WEB_SITE_URL) || getDefaultAsServerUrl()
  );
}
