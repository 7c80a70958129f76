import { once } from "node:events";
import { createServer, type Server } from "node:http";
import type { AddressInfo, Socket } from "node:net";
import { TEST_COST } from "./accounts/passwords.ts";
import { mountTestControls } from "./controls/mountTestControls.ts";
import { mountEditing } from "./editing/mountEditing.ts";
import { ApiError, CODE } from "./http/ApiError.ts";
import { Reply } from "./http/Reply.ts";
import { Router } from "./http/Router.ts";
import { serveWebRoot } from "./http/serveWebRoot.ts";
import { type Log, outputLog } from "./Log.ts";
import { Mailer, type MailSettings } from "./mail/Mailer.ts";
import { Outbox } from "./mail/Outbox.ts";
import { mountRoutes } from "./mountRoutes.ts";
import { Services } from "./Services.ts";
import { DataFolder } from "./store/DataFolder.ts";

/** How often the server looks whether there is enough to tidy. */
const TIDY_CHECK_MS = 60_000;
/** Longer than clients keep an idle connection, so that we never close one under a request that is on its way. */
const KEEP_ALIVE_MS = 330_000;
const HEADERS_TIMEOUT_MS = 60_000;
const API_PATH = /^\/(?:as|ks|orvmessage|share\/api)\//;

export interface ServerOptions {
  /** 0 for any free port. */
  port: number;
  dataDir: string;
  /** The address to listen on; loopback unless given. */
  host?: string;
  /** Adds the routes under "/test/", with which anybody can take over any account, and hashes passwords weakly. */
  testControls?: boolean;
  /** Answer only under the names of this machine, so that no web site can have its own name lead here. */
  onlyHere?: boolean;
  /** Somebody else holds the port, and gives each connection to "accept". */
  handedOn?: boolean;
  /** The folder that holds `pages` and `orvres`, for the browser deployment. */
  webRoot?: string;
  /** The address under which people reach this server; what they get by mail leads there. */
  url?: string;
  mail?: MailSettings;
  log?: Log;
}

export interface RunningServer {
  url: string;
  port: number;
  /** Rejects when the server must not go on, with a line for whoever runs it. */
  failure: Promise<never>;
  accept(connection: Socket): void;
  /** Cuts all connections. What was answered is stored; clients send the rest again. */
  close(): Promise<void>;
}

/** Resolves when the server answers. */
export async function startServer(options: ServerOptions): Promise<RunningServer> {
  const { dataDir, testControls = false, onlyHere, webRoot, log = outputLog } = options;
  const outbox = new Outbox(log, options.mail && (await Mailer.open(options.mail)), onlyHere);
  const folder = new DataFolder(dataDir);
  const services = folder.use(() => new Services(dataDir, log, testControls ? TEST_COST : undefined, outbox));
  const stopping = new AbortController();
  const { db, sessions } = services;
  const router = new Router(
    log,
    () => db.flushed(),
    (call) => sessions.of(call),
    onlyHere,
  );
  mountRoutes(services, router);
  const editing = folder.use(() => mountEditing(services, router));
  if (testControls) mountTestControls(services, router, stopping.signal);
  router.otherwise((call) => {
    if (API_PATH.test(call.path)) throw new ApiError(CODE.notOffered, "This server does not offer this function");
    return webRoot ? serveWebRoot(webRoot, call) : Reply.status(404);
  });

  /** The database closes only after all of these. */
  const running = new Set<Promise<unknown>>();
  const track = (work: Promise<unknown>) => {
    running.add(work);
    void work.finally(() => running.delete(work));
  };
  const tidy = () => track(services.tidy().catch((error: unknown) => log.error("tidying failed", error)));
  const tidyTimer = setInterval(() => {
    if (services.isUntidy()) tidy();
  }, TIDY_CHECK_MS);

  // A large file may take hours over a slow line. The router ends those that fall silent.
  const http = createServer({
    keepAliveTimeout: KEEP_ALIVE_MS,
    headersTimeout: HEADERS_TIMEOUT_MS,
    requestTimeout: 0,
  });
  http.on("request", (request, response) => track(router.handle(request, response)));
  http.on("upgrade", (request, socket, head) => router.handleUpgrade(request, socket, head));

  let isDamaged = false;
  const failure = new Promise<never>((_, reject) => {
    services.db.onDamage = (error) => {
      isDamaged = true;
      reject(new Error(folder.refusal(error), { cause: error }));
    };
  });
  failure.catch(() => {}); // Not everybody who starts a server listens.

  async function stop(): Promise<void> {
    clearInterval(tidyTimer);
    http.close();
    http.closeAllConnections();
    stopping.abort();
    await editing.close();
    await Promise.allSettled(running);
    try {
      await services.close();
    } finally {
      folder.release(!isDamaged);
    }
  }
  const port = await listen(http, options).catch(async (error: unknown) => {
    await stop();
    throw error;
  });
  outbox.open(port, options.url);
  tidy();
  services.texts.readSoon(); // An update may have us read notes anew.
  services.reminders.start();
  let stopped: Promise<void> | undefined;
  return {
    url: `http://localhost:${port}`,
    port,
    failure,
    accept(connection) {
      if (stopping.signal.aborted) connection.destroy();
      else http.emit("connection", connection);
    },
    close: () => (stopped ??= stop()),
  };
}

async function listen(http: Server, { port, host = "127.0.0.1", handedOn }: ServerOptions): Promise<number> {
  if (handedOn) {
    // From this event on, Node watches over the connections, and can close them.
    http.emit("listening");
    return port;
  }
  await once(http.listen(port, host), "listening");
  return (http.address() as AddressInfo).port;
}
