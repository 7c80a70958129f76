import { createHash } from "node:crypto";
import type { PageTexts } from "../pages/pageTexts.ts";
import type { Services } from "../Services.ts";
import { AttemptLimit } from "./AttemptLimit.ts";
import type { User } from "./Users.ts";

const LINK_LIFE_MS = 60 * 60_000;
/** Whoever else asks for somebody's links also has them sent there, so this keeps nobody out. */
const MAX_LINKS = 3;

export const NEW_PASSWORD_PATH = "/login/password";

/** The links by which people who have forgotten their password set a new one. */
export class PasswordLinks {
  private readonly links = new AttemptLimit(MAX_LINKS);

  constructor(private readonly services: Services) {}

  /** Does the same, as far as the caller can see, whether or not there is such an account. */
  async send(userId: string, ip: string, texts: PageTexts): Promise<void> {
    const { users, signer, outbox } = this.services;
    outbox.admit(ip);
    this.links.count(userId.toLowerCase());
    try {
      if (outbox.placeFor(userId) === "mail") await outbox.check(texts);
    } finally {
      // Also when no mail can be sent: the link is then in our output.
      const user = users.findById(userId);
      if (user) {
        const ticket = { userGuid: user.userGuid, mark: markOf(user), expires: Date.now() + LINK_LIFE_MS };
        const value = `${outbox.address}${NEW_PASSWORD_PATH}?key=${signer.sign("newPassword", ticket)}`;
        outbox.sendLater(user.userId, { kind: "passwordLink", value }, texts);
      }
    }
  }

  /** The account for which a link is still good. It is spent once there is another password. */
  open(key: string): User | undefined {
    const { users, signer } = this.services;
    const ticket = signer.verify("newPassword", key) as { userGuid: string; mark: string; expires: number } | undefined;
    const user = ticket && ticket.expires > Date.now() ? users.get(ticket.userGuid) : undefined;
    return user && markOf(user) === ticket?.mark ? user : undefined;
  }
}

/** Changes with the password and with the address that a link was sent to. */
function markOf({ userId, passwordHash }: User): string {
  return createHash("sha256").update(`${userId} ${passwordHash}`).digest("base64url");
}
