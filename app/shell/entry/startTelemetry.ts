// Analytics and monitoring are build settings and off by default: without a script's path nothing is loaded or sent.
// Both scripts are files of the application and read their orders from a window global.

declare global {
  interface Window {
    analyticsQueue?: unknown[][];
    monitoringConfig?: Record<string, unknown>;
  }
}

function loadScript(src: string): void {
  document.body.prepend(Object.assign(document.createElement("script"), { src, async: true }));
}

export function startTelemetry(): void {
  const { version } = window.orvApp;
  if (import.meta.env.VITE_ANALYTICS_SCRIPT) {
    window.analyticsQueue = [
      ["init", new Date()],
      ["config", import.meta.env.VITE_ANALYTICS_ID, { dimensions: { dimension1: "app_version" } }],
      ["event", "start", { app_version: version }],
    ];
    loadScript(import.meta.env.VITE_ANALYTICS_SCRIPT);
  }
  if (import.meta.env.VITE_MONITORING_SCRIPT && version !== "dev") {
    window.monitoringConfig = {
      projectId: import.meta.env.VITE_MONITORING_ID,
      appType: "web",
      beaconUrl: import.meta.env.VITE_MONITORING_BEACON_URL,
      recordBehavior: true,
      captureConsole: true,
      release: version,
    };
    loadScript(import.meta.env.VITE_MONITORING_SCRIPT);
  }
}
