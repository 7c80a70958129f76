import { AttemptLimit } from "../accounts/AttemptLimit.ts";
import type { Log } from "../Log.ts";

/** Something to type or to open that only its receiver may get. */
export interface Secret {
  kind: "code" | "emailLink" | "passwordLink";
  /** The code or the link. */
  value: string;
}

const AFTER_ANSWER_MS = 500;
const MAX_REQUESTS = 20;

const OUTPUT_NAMES = {
  code: "verification code",
  emailLink: "verification link",
  passwordLink: "link to a new password",
};

/** Brings codes and links to people. This server sends no mail: whoever runs it reads them in its output. */
export class Outbox {
  /** What links begin with. No name that a request brings: anybody may ask for a link that somebody else then opens. */
  address = "";
  /** Printed behind a link that nobody else can open yet. */
  private hint = "";
  private readonly requests = new AttemptLimit(MAX_REQUESTS);

  /** @param isOnlyHere Whoever runs the server is the one who uses it. */
  constructor(
    private readonly log: Log,
    private readonly isOnlyHere = false,
  ) {}

  /** Call when the server can be reached. @param url The address that people use, if it was named. */
  open(port: number, url?: string): void {
    this.address = url ?? `http://localhost:${port}`;
    if (!url && !this.isOnlyHere) this.hint = " (for other computers, name your server's address with --url)";
  }

  /** Where a receiver finds what is sent to them. */
  get place(): "terminal" | "output" {
    return this.isOnlyHere ? "terminal" : "output";
  }

  /** Only so many requests come from one place, whoever they are for. */
  admit(ip: string): void {
    this.requests.count(ip);
  }

  send(to: string, { kind, value }: Secret): void {
    const hint = kind === "passwordLink" ? this.hint : "";
    this.log.info(`${OUTPUT_NAMES[kind]} for ${to}: ${value}${hint}`);
  }

  /** For whoever asks without showing who they are: the time doesn't tell them that there is a receiver. */
  sendLater(to: string, secret: Secret): void {
    setTimeout(() => this.send(to, secret), AFTER_ANSWER_MS);
  }
}
