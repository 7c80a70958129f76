// Accounts and editor tokens from the local server, for the tests and the playground.
import type { EditorAuth } from "../src/interface/EditorAuth.ts";

const ROLE = { w: 50, r: 1000 };

interface Account {
  userId: string;
  userGuid: string;
  token: string;
}

export interface Team {
  /** The editing service's address, for the option `serverUrl`. */
  editorUrl: string;
  kbGuid: string;
  /** A fresh auth record for the member of that name. */
  authFor(name: string, docGuid: string): Promise<EditorAuth>;
  /** Calls the account or knowledge server as that member. */
  post<Result>(name: string, path: string, body?: object): Promise<Result>;
  userIdOf(name: string): string;
  /** Gives a document its record. Until then the server lets only writers open it. */
  listNote(docGuid: string): Promise<unknown>;
}

async function call<Result>(url: string, token: string, body: object): Promise<Result> {
  const response = await fetch(url, { method: "POST", headers: { "x-orv-token": token }, body: JSON.stringify(body) });
  const answer = (await response.json()) as { returnCode: number; returnMessage: string; result: Result };
  if (answer.returnCode !== 200) throw new Error(`${url}: ${answer.returnMessage}`);
  return answer.result;
}

/** A new group of new users, each with the given right. The first owns it. */
export async function createTeam(serverUrl: string, members: Record<string, "w" | "r">): Promise<Team> {
  const accounts = new Map<string, Account>();
  const post = <Result>(name: string, path: string, body: object = {}) =>
    call<Result>(serverUrl + path, accounts.get(name)?.token ?? "", body);
  const userIdOf = (name: string) => accounts.get(name)?.userId ?? "";
  const register = async (name: string) => {
    const fields = { userId: `${name}@${crypto.randomUUID()}.example.com`, password: crypto.randomUUID() };
    accounts.set(name, await post<Account>(name, "/as/user/register", fields));
  };
  await Promise.all(Object.keys(members).map(register));

  const [[owner] = [""], ...others] = Object.entries(members);
  const { kbGuid } = await post<{ kbGuid: string }>(owner, "/as/groups/create", { kbName: "Together" });
  const users = others.map(([name, right]) => ({ userId: userIdOf(name), userGroup: ROLE[right] }));
  if (users.length > 0) await post(owner, "/as/groups/add_users", { kbGuid, users });

  return {
    editorUrl: `${serverUrl.replace(/^http/, "ws")}/editor`,
    kbGuid,
    post,
    userIdOf,
    listNote: (docGuid) =>
      post(owner, `/ks/note/upload/${kbGuid}/${docGuid}`, {
        title: "Together",
        type: "collaboration",
        status: "localInfoModified",
      }),
    async authFor(name, docId) {
      const { editorToken: token, editorPermission: permission } = await post<{
        editorToken: string;
        editorPermission: string;
      }>(name, `/ks/note/${kbGuid}/${docId}/tokens`);
      return { appId: kbGuid, docId, userId: accounts.get(name)?.userGuid ?? "", displayName: name, permission, token };
    },
  };
}
