/*
 * Runs the template api on one device, first against the server and then with a stubbed network
 * for the previews. The second test builds its template by hand, since only the guids and the
 * picture number matter for the cache.
 */
import { expect, inject, test } from "vitest";
import { cachedIds, newDevice } from "../testing/notes.ts";

test("a template of one's own is listed, starred and deleted", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { kbGuid } = device;
  const { templateApi } = device.user;
  const templateData = JSON.stringify({
    blocks: [{ id: "_a", type: "text", text: [{ insert: "Agenda" }] }],
    comments: {},
    meta: {},
  });
  await templateApi.addCustomizedTemplate({
    kbGuid,
    docGuid: null,
    bizGuid: null,
    title: "Minutes",
    isTeam: false,
    templateData,
  });
  // The default is evaluated only if the list is empty, and then fails the test at once.
  const [template = expect.unreachable()] = (await templateApi.getKbTemplatesMap(kbGuid)).customTemplates;
  const { templateGuid } = template;
  // No knowledge base guid or language of a common template is meant to match here, which leaves
  // the user's own.
  expect((await templateApi.getKbTemplates(kbGuid, "none")).map(({ title }) => title)).toEqual(["Minutes"]);

  await templateApi.starTemplate(kbGuid, templateGuid, true);
  await templateApi.updateTemplateUsedDate(kbGuid, templateGuid, 1234);
  expect(await templateApi.getUserTemplates(kbGuid)).toMatchObject([{ templateGuid, isStar: 1, lastUsed: 1234 }]);

  await templateApi.deleteCustomizedTemplate(templateGuid);
  expect(await templateApi.getKbCustomizedTemplates(kbGuid)).toEqual([]);
});

test("a preview is fetched once per number, and one that fails costs only its own picture", async () => {
  const device = await newDevice(inject("serverUrl"));
  const { templateApi } = device.user;
  const template = {
    kbGuid: device.kbGuid,
    templateGuid: "t",
    title: "",
    category: "",
    version: 1,
    created: 1,
    pos: 1,
  };
  device.machine.network = async () => new Response("picture", { headers: { "content-type": "image/png" } });
  // Storing picture 2 first removes picture 1, so a single entry remains.
  for (const abstractImage of [1, 2]) await templateApi.getTemplatesAbstractImageUrl([{ ...template, abstractImage }]);
  expect(await cachedIds(device)).toEqual(["2"]);

  device.machine.online = false;
  // Picture 2 comes from the store without a request. "other" has none stored, its download fails,
  // and the error is logged rather than thrown, so its address stays undefined.
  const offline = await templateApi.getTemplatesAbstractImageUrl([
    { ...template, abstractImage: 2 },
    { ...template, templateGuid: "other" },
  ]);
  expect(offline.map(({ abstractImageUrl }) => abstractImageUrl)).toEqual([expect.stringMatching(/^blob:/), undefined]);
});
