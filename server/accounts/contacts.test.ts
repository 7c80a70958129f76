import { describe, expect, test } from "vitest";
import { Client, PASSWORD } from "../testing/Client.ts";
import { serveThisFile } from "../testing/serveThisFile.ts";
import { TestNote } from "../testing/TestNote.ts";

const server = await serveThisFile();

const profile = (client: Client) => client.get("/as/user/info");
const lastSent = (to: string) => server.output.findLast((line) => line.includes(` for ${to}: `))?.split(": ")[1] ?? "";
const changeEmail = (client: Client, newUserId: string, password = PASSWORD) =>
  client.post("/as/users/change_account", { userId: client.userId, newUserId, password });
const deleteAccount = (client: Client, password = PASSWORD) =>
  client.post("/as/users/delete", { userId: client.userId, password });

async function verifyMobile(client: Client, mobile: string): Promise<void> {
  await client.post("/as/users/verify_mobile/sms_captcha", { mobile });
  await client.post("/as/users/verify_mobile", { mobile, captcha: lastSent(mobile) });
}

describe("an e-mail address", () => {
  test("is verified by its link, which is worth nothing for the next address", async () => {
    const ann = await server.signUp("ann@example.com");
    await ann.get("/as/users/resend_verify_email");
    const link = lastSent("ann@example.com");
    expect((await fetch(`${link}x`)).status).toBe(403);
    expect((await fetch(link)).status).toBe(200);
    expect(await profile(ann)).toMatchObject({ emailVerify: "verified" });

    await changeEmail(ann, "anna@example.com");
    expect((await fetch(link)).status).toBe(403);
    const again = await Client.signIn(server.url, "anna@example.com");
    expect(await profile(again)).toMatchObject({ userGuid: ann.userGuid, emailVerify: "unverified" });
    await expect(Client.signIn(server.url, "ann@example.com")).rejects.toMatchObject({ code: 31002 });
  });

  test("takes an author's notes and a wish to join along", async () => {
    const [admin, author] = [await server.signUp(), await server.signUp()];
    const kbGuid = await admin.createGroup([[author, 100]]);
    await TestNote.create(author, {}, kbGuid);
    const [known] = await author.changes("note", kbGuid);

    const terms = { kbGuid: await admin.createGroup([]), userRole: 50, needAdminPermit: true };
    const { code } = await admin.post<{ code: string }>("/as/groups/invites", terms);
    const ask = (userId: string) =>
      server.visitor.fetch(
        "POST",
        `/wapp/pages/applyJoinGroup?code=${code}`,
        new URLSearchParams({ userId, password: PASSWORD }),
      );
    await ask(author.userId);

    await changeEmail(author, "moved@example.com");
    const [renewed] = await author.changes("note", kbGuid);
    expect(renewed?.owner).toBe("moved@example.com");
    expect(renewed?.version).toBeGreaterThan(known?.version ?? Infinity);
    await ask("moved@example.com");
    expect(await admin.get("/orvmessage/messages?version=0")).toMatchObject([
      { sender_id: author.userId },
      { sender_id: "moved@example.com" },
    ]);
  });

  test("is changed only with the password, and not to somebody else's", async () => {
    const [bob, eve] = [await server.signUp("bob@example.com"), await server.signUp()];
    await expect(changeEmail(eve, "free@example.com", "guess!")).rejects.toMatchObject({ code: 31002 });
    await expect(changeEmail(eve, "BOB@example.com")).rejects.toMatchObject({ code: 31000 });
    expect(await profile(bob)).toMatchObject({ email: "bob@example.com" });
  });
});

describe("a mobile number", () => {
  test("takes the code that was sent to it, once", async () => {
    const user = await server.signUp();
    const verify = (mobile: string) => user.post("/as/users/verify_mobile", { mobile, captcha: lastSent("+7-91612") });
    await expect(user.post("/as/users/verify_mobile/sms_captcha", { mobile: "a\nb" })).rejects.toMatchObject({
      code: 322,
    });
    await user.post("/as/users/verify_mobile/sms_captcha", { mobile: "+7-91612" });
    await expect(verify("+7-99999")).rejects.toMatchObject({ code: 366 });
    await verify("+7-91612");
    await expect(verify("+7-91612")).rejects.toMatchObject({ code: 366 });
    expect(await profile(user)).toMatchObject({ userId: user.userId, mobile: "+7-91612", mobileVerify: "verified" });
  });

  test("is the sign-in id until there is an address, and can't be deleted before", async () => {
    const user = await server.signUp("13800138000");
    const deleteMobile = () => user.put("/as/users/update_info", { mobile: "" });
    await expect(deleteMobile()).rejects.toMatchObject({ code: 322 });
    await verifyMobile(user, "13900139000");
    await changeEmail(await Client.signIn(server.url, "13900139000"), "li@example.com");
    expect(await profile(user)).toMatchObject({ userId: "li@example.com", mobile: "13900139000" });
    await deleteMobile();
    expect(await profile(user)).toMatchObject({ mobile: "", mobileVerify: "unverified" });
  });
});

test("an account is deleted only when nobody depends on it, and leaves its address free", async () => {
  const [owner, member] = [await server.signUp(), await server.signUp()];
  const kbGuid = await owner.createGroup([[member, 50]]);
  await expect(deleteAccount(member, "guess!")).rejects.toMatchObject({ code: 31002 });
  await expect(deleteAccount(owner)).rejects.toThrow(/Delete your group/);
  expect(await owner.get(`/as/user/groups/${owner.kbGuid}`)).toMatchObject({ type: "person" });

  await deleteAccount(member);
  await expect(profile(member)).rejects.toMatchObject({ code: 301 });
  await expect(Client.signIn(server.url, `#${member.userGuid}`, "")).rejects.toMatchObject({ code: 31002 });
  await expect(owner.changes("note", member.kbGuid)).rejects.toMatchObject({ code: 2004 });
  const successor = await server.signUp(member.userId);
  await expect(successor.changes("note", kbGuid)).rejects.toMatchObject({ code: 2005 });
  await deleteAccount(owner);
});
