import { z } from "zod";
import { ApiError } from "../http/ApiError.ts";
import { flagField, nameField, textField } from "../http/fields.ts";
import { Reply } from "../http/Reply.ts";
import type { Router } from "../http/Router.ts";
import type { Services } from "../Services.ts";
import { initialsAvatar, pictureType } from "./avatars.ts";
import { contactsOf } from "./Contacts.ts";
import { newPasswordField, type User } from "./Users.ts";

const MAX_AVATAR_BYTES = 5 * 1024 * 1024;
/** Five empty fields: we look no address up. */
const UNKNOWN_CITY = "0|0|0|0|0";

export const deviceFields = { deviceId: textField, deviceName: textField, deviceType: textField };

/** The account as its own user sees it. */
export function profileOf(user: User, origin: string): object {
  const { userId, userGuid, displayName, created, kbGuid, avatarVersion } = user;
  return {
    userId,
    userGuid,
    displayName,
    created,
    kbGuid,
    avatarVersion,
    ...contactsOf(user),
    emailVerify: user.emailVerified ? "verified" : "unverified",
    mobileVerify: user.verifiedMobile ? "verified" : "unverified",
    userState: 0,
    userType: "normal",
    kbServer: origin,
  };
}

/** What users read and change of their own account. */
export function mountProfile({ db, users, sessions, devices, contacts, files }: Services, router: Router): void {
  router.get("/as/user/info", (call) => ({ ...profileOf(sessions.user(call), call.origin), snsStatus: {} }));

  router.put("/as/users/update_info", async (call) => {
    const user = sessions.user(call);
    // A number can only be taken away here; a new one comes with its code.
    const { displayName, mobile } = await call.json(
      z.object({ displayName: nameField, mobile: z.literal("") }).partial(),
    );
    if (mobile !== undefined) contacts.removeMobile(user);
    if (displayName !== undefined) users.rename(user, displayName);
  });

  router.post("/as/users/check_pwd", async (call) => {
    const { userId } = sessions.user(call);
    const { password } = await call.json(z.object({ password: z.string() }));
    await users.authenticate(userId, password, call.ip);
    return true;
  });

  router.post("/as/users/change_pwd", async (call) => {
    const { user, sessionId } = sessions.of(call);
    const { oldPwd, newPwd } = await call.json(z.object({ oldPwd: z.string(), newPwd: newPasswordField }));
    await users.setPassword(await users.authenticate(user.userId, oldPwd, call.ip), newPwd, sessionId);
  });

  // No token: pages show avatars in plain image elements.
  router.get("/as/user/avatar/:userGuid", (call) => {
    const user = users.get(call.param("userGuid"));
    const reply =
      user?.avatarHash && user.avatarType
        ? Reply.file(files.path(user.avatarHash), user.avatarType)
        : Reply.bytes(Buffer.from(initialsAvatar(user?.displayName ?? "", call.param("userGuid"))), "image/svg+xml");
    return reply.header("cache-control", "max-age=300");
  });

  router.post("/as/users/avatar", async (call) => {
    const user = sessions.user(call);
    const { file } = await call.form(MAX_AVATAR_BYTES);
    const type = file && pictureType(file.bytes);
    if (!file || !type) throw ApiError.invalid("The avatar must be a PNG, JPEG, GIF, BMP or WebP picture");
    users.setAvatar(user, (await files.put(file.bytes)).hash, type);
    return { avatarVersion: users.ensure(user.userGuid).avatarVersion };
  });

  router.get("/as/user/device", (call) => {
    const session = sessions.of(call);
    const currentIds = [session.sessionId, call.query("deviceId") || session.deviceId];
    return devices.of(session.user).map(({ deviceId, ...device }) => {
      return { ...device, city: UNKNOWN_CITY, isCurrentDevice: currentIds.includes(deviceId) };
    });
  });

  router.put("/as/user/device/:id", async (call) => {
    const device = devices.ensure(sessions.user(call), call.param("id"));
    devices.rename(device, (await call.json(z.object({ deviceName: nameField }))).deviceName);
  });

  router.delete("/as/user/device/:id", (call) => {
    const { user, sessionId } = sessions.of(call);
    const device = devices.ensure(user, call.param("id"));
    db.transaction(() => {
      devices.remove(device);
      sessions.endOnDevice(user, device.deviceId, sessionId);
    });
  });

  router.get("/as/users/sys_message_switch", (call) => ({ securityLogin: sessions.user(call).secureLogin === 1 }));

  router.post("/as/users/sys_message_switch", async (call) => {
    const session = sessions.of(call);
    const { securityLogin, ...device } = await call.json(z.object({ securityLogin: flagField, ...deviceFields }));
    return db.transaction(() => {
      users.setSecureLogin(session.user, securityLogin === 1);
      if (!securityLogin) return { securityLogin: false, deviceId: device.deviceId };
      // Whoever turns it on must not be locked out by it.
      const deviceId = devices.trust(session.user, device, call.ip);
      sessions.bindToDevice(session, deviceId);
      return { securityLogin: true, deviceId };
    });
  });
}
