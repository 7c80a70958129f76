import type { Plugin } from "vitest/config";

const SOURCE_FILE = /\.(?:tsx?|css|svg|json)(?:\?|$)/;
const INLINE_MAP = "\n//# sourceMappingURL=data:";

/**
 * Each browser test file loads its hundreds of modules into a new frame. Unless files are watched, the browser may keep
 * them, and gets them without their source maps: stack traces are translated on the server's side.
 */
export function serveModulesOnce(): Plugin {
  let isWatching = true;
  return {
    name: "modules-once",
    configureVitest({ vitest }) {
      isWatching = vitest.config.watch;
    },
    configureServer(server) {
      server.middlewares.use((request, response, next) => {
        if (isWatching || !SOURCE_FILE.test(request.url ?? "")) return next();
        // Vite has no option for either, and sets its own header just before it ends the answer.
        const end = response.end.bind(response);
        response.end = (body?: unknown) => {
          if (response.headersSent || response.statusCode !== 200 || typeof body !== "string") return end(body);
          response.setHeader("cache-control", "max-age=3600, immutable");
          const mapStart = body.lastIndexOf(INLINE_MAP);
          return end(mapStart < 0 ? body : body.slice(0, mapStart));
        };
        next();
      });
    },
  };
}
