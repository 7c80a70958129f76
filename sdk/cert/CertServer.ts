/*
 * Fetches and uploads certificates of three kinds: the user's own, the user's copy of a team's,
 * and the team's. Downloads end in readCert, which turns a "no certificate" answer into undefined
 * and files the rest under the guid the caller gave. CertService does the storing and the password
 * checks.
 */
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { CertEntity, holdsCert } from "./CertEntity.ts";

/**
 * Reading and writing must build the same key, or an uploaded copy is never found again.
 */
const teamCopyKey = (bizGuid: string) => `BizCert/${bizGuid}`;

function readCert(answer: unknown, userOrBizGuid: string): CertEntity | undefined {
  return holdsCert(answer) ? CertEntity.fromPlain({ ...answer, userOrBizGuid }) : undefined;
}

/** The account server's calls about certificates. */
export class CertServer extends ServerCalls {
  async downloadUserCert(userGuid: string): Promise<CertEntity | undefined> {
    return readCert(await this.http.request({ url: endpoints.as.userCert, method: "GET" }), userGuid);
  }

  async uploadUserCert({ n, e, d, hint }: CertEntity): Promise<void> {
    // userOrBizGuid is left out of the body; a download adds it again from the caller's guid.
    await this.http.request({ url: endpoints.as.userCert, method: "POST", data: { n, e, d, hint }, noLog: true });
  }

  /** The user's copy of a team's certificate. */
  async downloadUserBizCert(userGuid: string, bizGuid: string): Promise<CertEntity | undefined> {
    // The copy is kept as JSON text inside `value`, so it is parsed a second time after the answer
    // itself.
    const answer = await this.http.request<{ value?: string | null } | null>({
      url: endpoints.as.userBizCert,
      method: "GET",
      urlParams: { userGuid, key: teamCopyKey(bizGuid) },
    });
    // A null answer, or a missing or empty value, means no copy; text that isn't JSON throws.
    return answer?.value ? readCert(JSON.parse(answer.value), bizGuid) : undefined;
  }

  async uploadUserBizCert(userGuid: string, bizGuid: string, cert: CertEntity): Promise<void> {
    const key = teamCopyKey(bizGuid);
    await this.http.request({
      url: endpoints.as.userBizCert,
      method: "POST",
      urlParams: { userGuid, key },
      data: { key, value: JSON.stringify(cert.toPlain()) },
      noLog: true,
    });
  }

  /** The team's own certificate, whose `d` is encrypted with the team's password. */
  async downloadBizCert(bizGuid: string): Promise<CertEntity | undefined> {
    return readCert(
      await this.http.request({ url: endpoints.as.bizCert, method: "GET", urlParams: { bizGuid } }),
      bizGuid,
    );
  }
}
