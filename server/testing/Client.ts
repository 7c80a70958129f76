/* oxlint-disable typescript/no-unnecessary-type-parameters -- each test names the part of an answer that it reads */
import { randomUUID } from "node:crypto";

export const PASSWORD = "correct horse";

export type Fields = Record<string, unknown>;

interface Envelope extends Fields {
  returnCode: number;
  externCode: string;
  result?: unknown;
}

export interface SignedIn {
  userId: string;
  userGuid: string;
  kbGuid: string;
  token: string;
  orvAutoLoginParams: string;
}

/** Speaks to a server over HTTP as one signed-in device would. A refusal throws an error with `code` and `extern`. */
export class Client implements SignedIn {
  userId = "";
  userGuid = "";
  kbGuid = "";
  token = "";
  orvAutoLoginParams = "";

  constructor(public url: string) {}

  static async signUp(url: string, userId: string): Promise<Client> {
    const client = new Client(url);
    return Object.assign(client, await client.post<SignedIn>("/as/user/register", { userId, password: PASSWORD }));
  }

  static async signIn(url: string, userId: string, password = PASSWORD, deviceId = ""): Promise<Client> {
    const client = new Client(url);
    return Object.assign(client, await client.post<SignedIn>("/as/user/login", { userId, password, deviceId }));
  }

  fetch(method: string, path: string, body?: unknown, headers: Record<string, string> = {}): Promise<Response> {
    const payload = body instanceof FormData || body instanceof URLSearchParams ? body : JSON.stringify(body);
    // No connection is kept: after a restart of the server it would be a dead one.
    const allHeaders = { "x-orv-token": this.token, connection: "close", ...headers };
    return fetch(this.url + path, { method, headers: allHeaders, ...(body !== undefined && { body: payload }) });
  }

  /** The whole answer, for the calls that answer at its top level. */
  async envelope<Top = Fields>(...request: Parameters<Client["fetch"]>): Promise<Envelope & Top> {
    const answer = (await (await this.fetch(...request)).json()) as Envelope & Top;
    if (answer.returnCode === 200) return answer;
    const details = { code: answer.returnCode, extern: answer.externCode, result: answer.result };
    throw Object.assign(new Error(`${request[1]}: ${String(answer.returnMessage)}`), details);
  }

  async get<Result = Fields>(path: string, headers?: Record<string, string>): Promise<Result> {
    return (await this.envelope("GET", path, undefined, headers)).result as Result;
  }

  async post<Result = Fields>(path: string, body?: unknown): Promise<Result> {
    return (await this.envelope("POST", path, body)).result as Result;
  }

  async put<Result = Fields>(path: string, body?: unknown): Promise<Result> {
    return (await this.envelope("PUT", path, body)).result as Result;
  }

  async delete<Result = Fields>(path: string, body?: unknown): Promise<Result> {
    return (await this.envelope("DELETE", path, body)).result as Result;
  }

  /** What a sync would download of one kind of object. */
  changes(kind: "note" | "attachment" | "tag" | "param" | "deleted", kbGuid = this.kbGuid, version = 0) {
    return this.get<(Fields & { version: number })[]>(
      `/ks/${kind}/list/version/${kbGuid}?version=${version}&count=200`,
    );
  }

  /** A group without a team, with the given people in the given roles. @returns its guid. */
  async createGroup(members: [Client, number][] = []): Promise<string> {
    const { kbGuid } = await this.post<{ kbGuid: string }>("/as/groups/create", { kbName: randomUUID() });
    const users = members.map(([{ userId }, userGroup]) => ({ userId, userGroup }));
    await this.post("/as/groups/add_users", { kbGuid, users });
    return kbGuid;
  }
}
