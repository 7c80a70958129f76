import { defineConfig } from "vite";
import { servePackagedFiles } from "../../scripts/packagedFiles.ts";

/** together.html needs a server: `npm run server -- --port 31579 --data DIR`, or name another in ORVELLA_SERVER. */
const target = process.env.ORVELLA_SERVER ?? "http://localhost:31579";

export default defineConfig({
  plugins: [servePackagedFiles()],
  server: { proxy: { "^/(as|ks|editor)/": { target, ws: true } } },
});
