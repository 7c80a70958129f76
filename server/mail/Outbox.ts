import { limitAsync } from "es-toolkit";
import { AttemptLimit } from "../accounts/AttemptLimit.ts";
import { ApiError } from "../http/ApiError.ts";
import type { Log } from "../Log.ts";
import type { PageTexts } from "../pages/pageTexts.ts";
import { isMailAddress, type Mailer } from "./Mailer.ts";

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

/** Brings codes and links to people by mail. Where none can go out, whoever runs this server reads them in its output. */
export class Outbox {
  /** What links begin with. No name that a request brings: anybody may ask for a link that somebody else then opens. */
  address = "";
  /** Printed behind a link that nobody else can open yet. */
  private hint = "";
  private readonly requests = new AttemptLimit(MAX_REQUESTS);
  /** One at a time, so that a flood of them holds up nobody who waits for a code. */
  private readonly deliverQuietly = limitAsync((to: string, secret: Secret, texts: PageTexts) => {
    return this.deliver(to, secret, texts).catch(() => {}); // The log says why.
  }, 1);

  /** @param isOnlyHere Whoever runs the server is the one who uses it. */
  constructor(
    private readonly log: Log,
    private readonly mailer?: Mailer,
    private readonly isOnlyHere = false,
  ) {}

  /**
   * Call when the server can be reached. A mail server that doesn't answer keeps nobody from their notes.
   * @param url The address that people use, if it was named.
   */
  open(port: number, url?: string): void {
    this.address = url ?? `http://localhost:${port}`;
    if (!url && !this.isOnlyHere)
      this.hint = ` (on other computers, your server's address belongs in place of ${this.address}: name it with --url)`;
    if (!this.mailer) return;
    const { host } = this.mailer;
    this.mailer.check().then(
      () => this.log.info(`mails go out through ${host}, with links to ${this.address}`),
      (error: Error) => this.log.info(`no mail can be sent through ${host}: ${error.message}`),
    );
  }

  /** Where a receiver finds what is sent to them. Nobody here sends text messages. */
  placeFor(receiver: string): "mail" | "terminal" | "output" {
    if (this.mailer && isMailAddress(receiver)) return "mail";
    return this.isOnlyHere ? "terminal" : "output";
  }

  /** Anybody can sign up with a stranger's address, and have mails sent there: so many from one place. */
  admit(ip: string): void {
    this.requests.count(ip);
  }

  /** @throws ApiError in the words of `texts` when the mail couldn't be sent. */
  async send(to: string, secret: Secret, texts: PageTexts, ip: string): Promise<void> {
    if (this.placeFor(to) === "mail") this.admit(ip);
    await this.deliver(to, secret, texts);
  }

  /** For whoever asks without showing who they are: neither a failure nor the time tells them that there is a receiver. */
  sendLater(to: string, secret: Secret, texts: PageTexts): void {
    setTimeout(() => void this.deliverQuietly(to, secret, texts), AFTER_ANSWER_MS);
  }

  /** @throws ApiError in the words of `texts` when no mail can be sent now, whoever it is for. */
  async check(texts: PageTexts): Promise<void> {
    if (this.mailer) await this.explain(this.mailer.check(), "no mail can be sent", texts);
  }

  private async deliver(to: string, secret: Secret, texts: PageTexts): Promise<void> {
    if (!this.mailer || this.placeFor(to) !== "mail") return this.print(to, secret);
    const { subject, before, after } = texts.mails[secret.kind];
    const text = [before, secret.value, after, `Orvella, ${this.address}`].join("\n\n");
    try {
      await this.explain(this.mailer.send({ to, subject, text }), `no mail could be sent to ${to}`, texts);
    } catch (error) {
      this.print(to, secret);
      throw error;
    }
  }

  private print(to: string, { kind, value }: Secret): void {
    const hint = kind === "passwordLink" ? this.hint : "";
    this.log.info(`${OUTPUT_NAMES[kind]} for ${to}: ${value}${hint}`);
  }

  private async explain(work: Promise<void>, failure: string, texts: PageTexts): Promise<void> {
    try {
      await work;
    } catch (error) {
      this.log.info(`${failure}: ${(error as Error).message}`);
      throw ApiError.invalid(texts.mailFailed);
    }
  }
}
