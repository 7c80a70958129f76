import { once } from "node:events";
import type { AddressInfo } from "node:net";
import { text } from "node:stream/consumers";
import { SMTPServer, type SMTPServerOptions } from "smtp-server";
import { expect, onTestFinished, test } from "vitest";
import { Client } from "../testing/Client.ts";
import { TestServer } from "../testing/TestServer.ts";
import { Mailer } from "./Mailer.ts";

interface Received {
  to: string[];
  text: string;
}

/** A mail server that takes a login, and whatever `options` don't refuse. */
async function receiveMails(options: SMTPServerOptions = {}): Promise<{ address: string; mails: Received[] }> {
  const mails: Received[] = [];
  const server = new SMTPServer({
    onAuth: ({ username, password }, _session, done) =>
      username === "notes@example.org" && password === "a#b" ? done(null, { user: username }) : done(new Error("No")),
    onData: (stream, { envelope }, done) =>
      void text(stream).then((mail) => {
        const [, encoding, body = ""] = /^content-transfer-encoding: (\S+)[^]*?\r\n\r\n([^]*)/im.exec(mail) ?? [];
        const content = encoding === "base64" ? Buffer.from(body, "base64").toString() : body;
        mails.push({
          to: envelope.rcptTo.map(({ address }) => address),
          text: content.replace(/=\r\n/g, "").replaceAll("=3D", "="),
        });
        done();
      }),
    ...options,
  });
  server.on("error", () => {}); // A client that gives up.
  await once(server.listen(0, "127.0.0.1"), "listening");
  onTestFinished(() => new Promise((resolve) => server.close(() => resolve())));
  const { port } = server.server.address() as AddressInfo;
  return { address: `smtp://notes%40example.org:a%23b@127.0.0.1:${port}`, mails };
}

async function serve(mailServer: string): Promise<TestServer> {
  const mail = { server: mailServer, from: "notes@example.org" };
  const server = await TestServer.start({ mail, url: "https://notes.example.org" });
  onTestFinished(() => server.close());
  return server;
}

const lostPassword = async ({ visitor }: TestServer, userId: string) =>
  (await visitor.fetch("POST", "/login", new URLSearchParams({ userId }))).text();

/** An account with safe sign-in, which asks for its code on a new device. */
async function askForCode(server: TestServer, frontLang = "en"): Promise<{ user: Client; asking: Promise<unknown> }> {
  const user = await server.signUp();
  const { userId, userGuid } = user;
  await server.control("secure-login", { userId, on: true });
  const login = server.visitor.post("/as/user/login", { userId, password: "correct horse", frontLang });
  await expect(login).rejects.toMatchObject({ result: { userFuzzyMobile: "" } });
  return { user, asking: server.visitor.post("/as/user/device/captcha", { type: "email", userGuid }) };
}

test("codes and links reach their people by mail, in their language, and nobody else", async () => {
  const { address, mails } = await receiveMails();
  const server = await serve(address);
  const { user, asking } = await askForCode(server, "zh-cn");
  await asking;
  const code = await server.control<string>("last-code", { userId: user.userId });
  expect(mails).toMatchObject([{ to: [user.userId], text: expect.stringMatching(`新设备[^]*${code}`) }]);

  await user.get("/as/users/resend_verify_email");
  expect(mails[1]?.text).toContain("https://notes.example.org/as/users/verify_email?key=");

  expect(await lostPassword(server, "nobody@example.com")).toContain("is on its way");
  expect(await lostPassword(server, user.userId)).toContain("is on its way");
  await expect.poll(() => mails.length, { timeout: 5000 }).toBe(3);
  const [, path = ""] = /https:\/\/notes.example.org(\/login\/password\?key=\S+)/.exec(mails[2]?.text ?? "") ?? [];
  const form = new URLSearchParams({ password: "a new one", repeated: "a new one" });
  expect((await server.visitor.fetch("POST", path, form)).status).toBe(200);
  expect(server.output.join("\n")).not.toMatch(`${code}|key=`);
});

const refuseSender: SMTPServerOptions["onRcptTo"] = (_address, _session, done) =>
  done(new Error("<notes@example.org>: Sender address rejected"));

test.each([
  {
    trouble: "does not answer",
    open: async () => "smtp://127.0.0.1:1",
    reason: "ECONNREFUSED",
    answer: "could not be sent",
  },
  {
    trouble: "refuses the login",
    open: async () => (await receiveMails()).address.replace("a%23b", "wrong"),
    reason: "Invalid login",
    answer: "could not be sent",
  },
  {
    trouble: "refuses the sender",
    open: async () => (await receiveMails({ onRcptTo: refuseSender })).address,
    reason: "Sender address rejected",
    answer: "is on its way", // It can't say more without telling who has an account.
  },
])("when the mail server $trouble, the output says why and has what was to be sent", async (trouble) => {
  const { open, reason, answer } = trouble;
  const server = await serve(await open());
  const { user, asking } = await askForCode(server);
  await expect(asking).rejects.toThrow("could not be sent");
  expect(server.output.join("\n")).toContain(reason);
  const code = await server.control<string>("last-code", { userId: user.userId });
  expect(server.output).toContain(`verification code for ${user.userId}: ${code}`);

  const link = `link to a new password for ${user.userId}: https://notes.example.org/`;
  for (const userId of [user.userId, "nobody@example.com"])
    expect(await lostPassword(server, userId)).toContain(answer);
  await expect.poll(() => server.output.some((line) => line.startsWith(link)), { timeout: 5000 }).toBe(true);
  expect(await lostPassword(server, "somebody@example.com")).toContain(answer);
});

test.each([
  ["mail.example.org", "notes@example.org", "smtps://user:password@mail.example.org"],
  ["smtps://user:a#b@mail.example.org", "notes@example.org", "%23 stands for a #"],
  ["smtps://mail.example.org", "notes", `"notes"`],
])("the mail server %s and the sender %s are refused at the start", async (server, from, hint) => {
  await expect(Mailer.open({ server, from })).rejects.toThrow(hint);
});
