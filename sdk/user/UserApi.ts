import { AuthParam } from "../account/AuthParam.ts";
import type { Plain } from "../core/BaseEntity.ts";
import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { OrvSdkError } from "../core/OrvSdkError.ts";
import type { ServerEntity } from "../settings/ServerEntity.ts";
import type { LoginDevice } from "./UserServer.ts";

/** What pages do with the signed-in user's profile, password, devices and linked accounts. */
export class UserApi extends BaseInjectClass {
  private readonly users = this.container.get("user.service");
  private readonly server = this.users.userServer;

  getUserAvatar(userGuid: string): string {
    return this.users.getUserAvatar(userGuid);
  }

  /** The access token, after a request that renews it if it has expired. */
  async getToken(): Promise<string> {
    await this.users.getTempToken();
    return this.account.token;
  }

  getTempToken(): Promise<string> {
    return this.users.getTempToken();
  }

  getServers(): Promise<ServerEntity[]> {
    return this.container.get("server.service").getServers();
  }

  /** Moves the personal knowledge base to another storage server. */
  async changeServer(server: ServerEntity): Promise<void> {
    const kb = await this.container.get("kb.service").getKb(this.account.kbGuid);
    OrvSdkError.assert(kb, "no personal kb");
    await this.container.get("server.service").changeServer(kb.kbGuid, kb.serverGuid, server.guid);
  }

  async updateInfo(changes: Plain): Promise<void> {
    await this.server.updateUserInfo(changes);
    await this.renewAccount();
  }

  async verifyPassword(password: string): Promise<void> {
    await this.context.getAccountService().verifyPassword(this.account.serverUrl, this.account.token, password);
  }

  async changeAccount(newUserId: string, password: string): Promise<void> {
    await this.server.changeAccount(password, this.account.userId, newUserId);
    await this.renewAccount().catch((err: unknown) => {
      // The address is changed all the same. At worst this device remembers the old one.
      this.container.get("common.logger").error("failed to read the changed account", { class: "UserApi", err });
    });
  }

  bindAccount(newUserId: string, newPassword: string): Promise<void> {
    return this.server.bindAccount(newPassword, newUserId);
  }

  deleteAccount(userId: string, password: string): Promise<void> {
    return this.server.deleteAccount(userId, password);
  }

  /** Signs in again afterwards: the stored credential may be the old password, and the sync would end with its token. */
  async changePassword(oldPassword: string, newPassword: string): Promise<void> {
    await this.server.changePassword(oldPassword, newPassword);
    const { userId, serverUrl, frontLang } = this.account;
    const authParam = new AuthParam(userId, newPassword, serverUrl, { frontLang });
    try {
      await this.context.getAccountService().login(authParam, this.context.getDeviceId());
    } catch (err) {
      // The password is changed all the same. At worst the user is asked for it when the token runs out.
      this.container.get("common.logger").error("failed to sign in with the new password", { class: "UserApi", err });
    }
  }

  sendSmsCode(mobile: string): Promise<void> {
    return this.server.sendSmsCode(mobile);
  }

  async verifySmsCode(mobile: string, code: string): Promise<void> {
    await this.server.verifySmsCode(mobile, code);
    await this.renewAccount();
  }

  deleteUserMobile(): Promise<void> {
    return this.updateInfo({ mobile: "" });
  }

  sendVerifyEmail(): Promise<unknown> {
    return this.server.sendVerifyEmail();
  }

  async uploadAvatar(file: File, uploadId: string): Promise<void> {
    await this.server.uploadAvatar(file, uploadId);
    await this.renewAccount();
  }

  getLoginDevices(deviceId?: string): Promise<LoginDevice[]> {
    return this.server.getLoginDevices(deviceId);
  }

  deleteLoginDevice(id: LoginDevice["id"]): Promise<unknown> {
    return this.server.deleteLoginDevice(id);
  }

  changeLoginDeviceName(id: LoginDevice["id"], deviceName: string): Promise<unknown> {
    return this.server.changeLoginDeviceName(id, deviceName);
  }

  switchSecurityLogin(
    securityLogin: boolean,
    deviceId: string,
    deviceName?: string,
    deviceType?: string,
  ): Promise<Plain> {
    return this.server.switchSecurityLogin(securityLogin, deviceId, deviceName, deviceType);
  }

  async isSecurityLoginOpened(): Promise<boolean> {
    return (await this.server.isSecurityLoginOpened()).securityLogin;
  }

  getSnsInfo(): Promise<Plain> {
    return this.server.getSnsInfo();
  }

  unBoundSns(type: string): Promise<unknown> {
    return this.server.unBoundSns(type);
  }

  getBindSnsUrl(type: string, postMessage: boolean, origin: string, extra: string): string {
    return this.users.getBindSnsUrl(type, postMessage, origin, extra);
  }

  /** A sign-in by token brings the changed profile into the stored and the current record. */
  async renewAccount(): Promise<void> {
    const { serverUrl, token, frontLang } = this.account;
    await this.context.getAccountService().tokenLogin(serverUrl, token, frontLang);
  }
}
