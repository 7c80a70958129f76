import { describe, expect, inject, onTestFinished, test, vi } from "vitest";
import { CertEntity } from "../cert/CertEntity.ts";
import { constants } from "../core/constants.ts";
import { OrvCrypto } from "../core/OrvCrypto.ts";
import {
  addNote,
  bytesOf,
  cachedIds,
  carry,
  newDevice,
  noteFields,
  textOf,
  twoDevices,
  upload,
} from "../testing/notes.ts";
import type { TestDevice } from "../testing/TestDevice.ts";

const serverUrl = inject("serverUrl");
const PASSWORD = "open sesame";
const secret = {
  html: "<p>secret</p>",
  plainText: "secret",
  resources: [{ name: "a.png", buffer: bytesOf("secret picture") }],
};

async function twoDevicesWithCert(): Promise<[TestDevice, TestDevice]> {
  const devices = await twoDevices(serverUrl);
  await devices[0].kb.certApi.initCert(PASSWORD, "the cave");
  return devices;
}

async function unlockAndRead({ kb: { docApi } }: TestDevice, docGuid: string): Promise<string[]> {
  await docApi.decryptDoc(docGuid, PASSWORD);
  const html = await docApi.getHtml(docGuid);
  return [html, ...(await docApi.getAllResources(docGuid)).map(({ buffer }) => textOf(buffer))];
}

describe("a protected note", () => {
  test("travels encrypted only, even when syncs run while it is created", async () => {
    const [a, b] = await twoDevicesWithCert();
    let sent = "";
    a.machine.network = async (url, init) => {
      sent += await new Response(init.body).text();
      return fetch(url, init);
    };
    let docGuid = "";
    const created = a.kb.docApi
      .createProtectedDoc(noteFields(a, secret), PASSWORD)
      .then((doc) => (docGuid = doc.docGuid));
    while (!docGuid) await Promise.race([created, upload(a)]);
    await carry(a, b);
    expect(sent).toContain("QMZR");
    expect(sent).not.toContain("secret");

    await expect(b.kb.docApi.decryptDoc(docGuid, "wrong")).rejects.toMatchObject({ code: 401, extern: "encrypt" });
    expect(await unlockAndRead(b, docGuid)).toEqual(["<p>secret</p>", "secret picture"]);
    expect(await b.kb.docApi.decryptDoc(docGuid, PASSWORD)).toBe(false);
    await b.kb.docApi.encryptDoc(docGuid);
    expect(await cachedIds(b)).toEqual(["index.qmz"]);
  });

  test("that is too large for the server isn't sent at each sync, and takes in what other devices write", async () => {
    const [a, b] = await twoDevicesWithCert();
    const { docGuid } = await a.kb.docApi.createProtectedDoc(noteFields(a, secret), PASSWORD);
    await carry(a, b);
    for (const [{ kb }, html] of [
      [a, "<p>theirs</p><p>secret</p>"],
      [b, "<p>secret</p><p>ours</p>"],
    ] as const)
      await kb.docApi.saveHtml(docGuid, html, "", ["a.png"], { password: PASSWORD });
    await carry(a, b);

    const { FileSizeLimit } = constants;
    onTestFinished(() => void Object.assign(constants, { FileSizeLimit }));
    Object.assign(constants, { FileSizeLimit: 4 });
    await upload(b);
    expect((await unlockAndRead(b, docGuid))[0]).toBe("<p>theirs</p><p>secret</p><p>ours</p>");
    const request = vi.spyOn(b.machine, "network");
    expect(await upload(b)).toMatchObject([{ title: "note", err: { extern: "OrvErrorUploadFileExceedLimit" } }]);
    // Only the record.
    expect(request).toHaveBeenCalledOnce();
  });

  test("leaves nothing behind when its creation fails", async () => {
    const [device] = await twoDevicesWithCert();
    const resources = [...secret.resources, () => Promise.reject(new Error("unreadable"))];
    await expect(device.kb.docApi.createProtectedDoc(noteFields(device, { resources }), PASSWORD)).rejects.toThrow(
      "unreadable",
    );
    expect([await device.kb.docApi.getCategoryDocs("/"), await cachedIds(device)]).toEqual([[], []]);
  });

  test("made from a note that was never opened has its pictures, and no device keeps them readable", async () => {
    const [a, b] = await twoDevicesWithCert();
    const { docGuid } = await addNote(a, secret);
    await carry(a, b);
    expect(await b.kb.docApi.updateDocInfo(docGuid, { protected: 1, password: PASSWORD })).toMatchObject({
      abstractText: "",
    });
    await carry(b, a);
    expect(await cachedIds(a)).toEqual([]);
    expect(await unlockAndRead(a, docGuid)).toEqual(["<p>secret</p>", "secret picture"]);

    await a.kb.docApi.updateDocInfo(docGuid, { protected: 0, password: PASSWORD });
    await carry(a, b);
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("<p>secret</p>");
    expect([await cachedIds(a), await cachedIds(b)]).toEqual([
      ["a.png", "index.html"],
      ["a.png", "index.html"],
    ]);
  });

  test("is saved only with the password, and keeps its pictures when it was locked in between", async () => {
    const [a, b] = await twoDevicesWithCert();
    const { docApi } = a.kb;
    const { docGuid } = await docApi.createProtectedDoc(noteFields(a, secret), PASSWORD);
    await expect(docApi.saveHtml(docGuid, "two", "", [])).rejects.toThrow("no password");
    await docApi.encryptDoc(docGuid);
    await expect(docApi.saveHtml(docGuid, "two", "", [], { password: "wrong" })).rejects.toThrow("error password");
    expect(await unlockAndRead(a, docGuid)).toEqual(["<p>secret</p>", "secret picture"]);

    await docApi.encryptDoc(docGuid);
    await docApi.saveHtml(docGuid, "two", "two", ["a.png"], { password: PASSWORD });
    await carry(a, b);
    expect(await unlockAndRead(b, docGuid)).toEqual(["two", "secret picture"]);

    // Unlocked, it is still saved by a view that only knows the password from before.
    await a.kb.docApi.decryptDoc(docGuid, PASSWORD);
    await a.kb.certApi.updateCertPassword(PASSWORD, "new one");
    await docApi.saveHtml(docGuid, "three", "three", ["a.png"], { password: PASSWORD });
    await carry(a, b);
    await b.kb.docApi.decryptDoc(docGuid, "new one");
    expect(await b.kb.docApi.getHtml(docGuid)).toBe("three");
  });
});

describe("a certificate", () => {
  test("is made once, and follows a password change on another device", async () => {
    const [a, b] = await twoDevicesWithCert();
    await expect(b.kb.certApi.initCert("other")).rejects.toThrow("cert already exists");
    await a.kb.certApi.updateCertPassword(PASSWORD, "new one");
    await b.kb.certApi.checkPassword("new one");
    await expect(b.kb.certApi.checkPassword(PASSWORD)).rejects.toThrow("error password");
    b.machine.online = false;
    await expect(b.kb.certApi.checkPassword("mistyped")).rejects.toThrow("error password");
    b.machine.online = true;
    expect(await b.kb.certApi.getCert()).toMatchObject({ hint: "the cave" });
  });

  test("refuses a password that gives noise ending in a digit", async () => {
    const certs = (await newDevice(serverUrl)).container.get("cert.service");
    const cert = CertEntity.fromPlain({
      userOrBizGuid: "u",
      n: "1",
      e: "3",
      d: await OrvCrypto.encryptD("\u0007noise7", PASSWORD),
    });
    expect(await certs.checkPassword(cert, PASSWORD)).toBe(false);
  });

  test("of a team is copied with the team's password only", async () => {
    const device = await newDevice(serverUrl);
    await device.user.bizApi.createBiz("team", "", "");
    const [{ bizGuid } = expect.unreachable()] = await device.user.bizApi.getBizs(true);
    await device.user.bizApi.createBizCert(bizGuid, "team word", "");
    const certs = device.container.get("cert.service");
    await expect(certs.initCert(PASSWORD, "", bizGuid, "wrong")).rejects.toThrow("error password");
    await certs.initCert(PASSWORD, "", bizGuid, "team word");
    const elsewhere = (await device.signInElsewhere()).container.get("cert.service");
    expect((await elsewhere.getAndCheck(PASSWORD, bizGuid)).n).toBe((await certs.getBizCert(bizGuid))?.n);
  });
});
