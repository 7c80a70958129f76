import type { Socket } from "node:net";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import { parseArgs } from "node:util";
import { outputLog } from "./Log.ts";
import type { MailSettings } from "./mail/Mailer.ts";
import { seedDataFolder } from "./seed/seedDataFolder.ts";
import { startServer } from "./startServer.ts";

const USAGE = `Usage:
  server --port N --data DIR [--host ADDRESS] [--url ADDRESS] [--only-here] [--handed-on] [--test-controls]
  server seed --data DIR [--user ID] [--password TEXT] [--notes N] [--folders N] [--tags N] [--co-edited N]`;

const text = { type: "string" } as const;

async function serve(args: string[]): Promise<void> {
  const flag = { type: "boolean" } as const;
  const { values } = parseArgs({
    args,
    options: {
      port: text,
      data: text,
      host: text,
      url: text,
      "only-here": flag,
      "handed-on": flag,
      "test-controls": flag,
    },
  });
  const port = count(values.port);
  if (port === undefined || !values.data) throw new Error(USAGE);
  const onlyHere = values["only-here"];

  const starting = startServer({
    port,
    dataDir: values.data,
    host: values.host,
    onlyHere,
    handedOn: values["handed-on"],
    testControls: values["test-controls"],
    url: origin(values.url),
    // Whoever uses the application's own server can read its output.
    mail: onlyHere ? undefined : mailSettings(values.url),
    // The built server lies in a folder beside the pages.
    webRoot: join(fileURLToPath(import.meta.url), "..", ".."),
  });
  const stop = () => void starting.then((server) => server.close()).then(() => process.exit(0), fail);
  // "disconnect": the application that started us has ended, perhaps without a chance to say so.
  // npm passes on a Ctrl+C that the terminal has sent us too, and the second must not end us while we close.
  for (const event of ["SIGTERM", "SIGINT", "disconnect"]) process.on(event, stop);
  if (process.send && !process.connected) stop();
  // Whoever reads our output may end before us, as a terminal does. Unheard, that would end us at the next line.
  for (const output of [process.stdout, process.stderr]) output.on("error", () => {});

  const { url, failure, accept } = await starting;
  failure.catch(fail);
  if (values["handed-on"]) {
    process.on("message", (id, socket?: Socket) => {
      // The parent may have ended, of which "disconnect" tells.
      process.send?.(id, () => {});
      // It may have broken on its way.
      if (socket) accept(socket);
    });
  }
  outputLog.info(`listening on ${url}`);
}

async function seed(args: string[]): Promise<void> {
  const options = { data: text, user: text, password: text, notes: text, folders: text, tags: text, "co-edited": text };
  const { values } = parseArgs({ args, options });
  if (!values.data) throw new Error(USAGE);
  const { userId, password } = await seedDataFolder(values.data, {
    userId: values.user,
    password: values.password,
    notes: count(values.notes),
    folders: count(values.folders),
    tags: count(values.tags),
    coEdited: count(values["co-edited"]),
  });
  const secret = password && !values.password ? ` with the password ${password}` : "";
  process.stdout.write(`seeded ${userId}${secret}\n`);
}

function count(argument: string | undefined): number | undefined {
  if (argument !== undefined && !/^\d+$/.test(argument)) throw new Error(`"${argument}" is not a number.\n${USAGE}`);
  return argument === undefined ? undefined : Number(argument);
}

function origin(argument: string | undefined): string | undefined {
  if (argument === undefined) return undefined;
  if (!/^https?:/.test(argument) || !URL.canParse(argument))
    throw new Error(`"${argument}" is no address like https://notes.example.org.`);
  return new URL(argument).origin;
}

/** They hold a password, and every user of the machine can read the arguments of a program, but not its environment. */
function mailSettings(url: string | undefined): MailSettings | undefined {
  const { ORVELLA_MAIL: server, ORVELLA_MAIL_FROM: from } = process.env;
  if (!server && !from) return undefined;
  if (!server || !from || !url)
    throw new Error(
      "To send mail, the server needs ORVELLA_MAIL, ORVELLA_MAIL_FROM and --url, the address at which people open it.",
    );
  return { server, from };
}

function fail(error: unknown): never {
  process.stderr.write(`${error instanceof Error ? error.message : String(error)}\n`);
  process.exit(1);
}

const args = process.argv.slice(2);
if (args.includes("--help")) process.stdout.write(`${USAGE}\n`);
else (args[0] === "seed" ? seed(args.slice(1)) : serve(args)).catch(fail);
