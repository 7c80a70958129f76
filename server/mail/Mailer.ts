import type { Transporter } from "nodemailer";

/** For each step of a delivery, and then for all of it. The person waits meanwhile. */
const STEP_MS = 10_000;
const DELIVERY_MS = 20_000;
/** Without what needs quotes or a comment in a mail's head, where it could name somebody else. */
const ADDRESS = /^[^\s@<>()[\]\\,:;"]+@[^\s@<>()[\]\\,:;"]+$/;
const THIS_MACHINE = /^(?:localhost|127(?:\.\d{1,3}){3}|\[::1\])$/;

export interface MailSettings {
  /** As in smtps://user:password@mail.example.org. It holds a secret, so it is never shown. */
  server: string;
  /** The address that the mails come from. */
  from: string;
}

export interface Mail {
  to: string;
  subject: string;
  text: string;
}

export function isMailAddress(text: string): boolean {
  return ADDRESS.test(text);
}

/** Hands mails to the mail server that was named at the start. What fails throws, with the server's own reason. */
export class Mailer {
  private checking: Promise<unknown> | undefined;

  private constructor(
    readonly host: string,
    private readonly transport: Transporter,
  ) {}

  /** @throws Error for settings that can't be right, with a line for whoever starts the server. */
  static async open({ server, from }: MailSettings): Promise<Mailer> {
    const { protocol, hostname } = URL.canParse(server) ? new URL(server) : {};
    if (!hostname || !/^smtps?:$/.test(protocol ?? ""))
      throw new Error(
        "The mail server must be named like smtps://user:password@mail.example.org, where %23 stands for a #, %2F for a /, %3F for a ? and %25 for a %.",
      );
    if (!isMailAddress(from)) throw new Error(`Mails can't come from "${from}": it is no address.`);

    // Only few servers send mail, and the others start faster without it.
    const { createTransport } = await import("nodemailer");
    const patience = {
      dnsTimeout: STEP_MS,
      connectionTimeout: STEP_MS,
      greetingTimeout: STEP_MS,
      socketTimeout: STEP_MS,
    };
    // A mail server on this machine mostly has a certificate that it has made itself.
    const tls = { rejectUnauthorized: !THIS_MACHINE.test(hostname) };
    const sender = { from: { name: "Orvella", address: from }, headers: { "auto-submitted": "auto-generated" } };
    return new Mailer(hostname, createTransport({ url: server, tls, ...patience }, sender));
  }

  /**
   * Whether the mail server takes our login now. Only a mail shows whether it takes the sender, too.
   * Any number of people may ask at once.
   */
  async check(): Promise<void> {
    await (this.checking ??= this.transport.verify().finally(() => (this.checking = undefined)));
  }

  async send(mail: Mail): Promise<void> {
    await this.transport.sendMail({ ...mail, signal: AbortSignal.timeout(DELIVERY_MS) });
  }
}
