import type { Plain } from "../core/BaseEntity.ts";
import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";

/** A device that has signed in, as the server lists it. */
export interface LoginDevice extends Plain {
  id: string | number;
  deviceName: string;
  deviceType?: string;
  lastLoginTime: number;
  ip?: string;
  /** Five fields joined by "|": the first is the country, the third the region. */
  city?: string;
  isCurrentDevice: boolean;
}

/** What a signed-in user asks of the account server about the own account. */
export class UserServer extends ServerCalls {
  token2temp(): Promise<string> {
    return this.http.request({ url: endpoints.as.token2temp, method: "GET" });
  }

  async updateUserInfo(info: Plain): Promise<void> {
    await this.http.request({ url: endpoints.as.updateUserInfo, method: "PUT", data: info, noLog: true });
  }

  changeAccount(password: string, userId: string, newUserId: string): Promise<void> {
    return this.postSecret(endpoints.as.changeAccount, { password, userId, newUserId });
  }

  bindAccount(newPassword: string, newUserId: string): Promise<void> {
    return this.postSecret(endpoints.as.bindAccount, { newPassword, newUserId });
  }

  deleteAccount(userId: string, password: string): Promise<void> {
    return this.postSecret(endpoints.as.deleteAccount, { userId, password });
  }

  changePassword(oldPwd: string, newPwd: string): Promise<void> {
    return this.postSecret(endpoints.as.changePassword, { oldPwd, newPwd });
  }

  sendSmsCode(mobile: string): Promise<void> {
    return this.postSecret(endpoints.as.sendSmsCode, { mobile });
  }

  verifySmsCode(mobile: string, captcha: string): Promise<void> {
    return this.postSecret(endpoints.as.verifySmsCode, { mobile, captcha });
  }

  sendVerifyEmail(): Promise<unknown> {
    return this.http.request({ url: endpoints.as.verifyEmail, method: "GET" });
  }

  uploadAvatar(file: File, uuid: string): Promise<unknown> {
    const data = new FormData();
    data.append("qquuid", uuid);
    data.append("qqfilename", file.name);
    data.append("qqtotalfilesize", String(file.size));
    data.append("avatar", file, file.name);
    return this.http.request({ url: endpoints.as.uploadAvatar, method: "POST", data });
  }

  getLoginDevices(deviceId = ""): Promise<LoginDevice[]> {
    return this.http.request({ url: endpoints.as.loginDevices, method: "GET", urlParams: { deviceId } });
  }

  deleteLoginDevice(id: LoginDevice["id"]): Promise<unknown> {
    return this.http.request({ url: endpoints.as.deleteLoginDevice, method: "DELETE", urlParams: { id } });
  }

  changeLoginDeviceName(id: LoginDevice["id"], deviceName: string): Promise<unknown> {
    const url = endpoints.as.changeLoginDeviceName;
    return this.http.request({ url, method: "PUT", urlParams: { id }, data: { deviceName } });
  }

  switchSecurityLogin(
    securityLogin: boolean,
    deviceId: string,
    deviceName?: string,
    deviceType?: string,
  ): Promise<Plain> {
    const data = { securityLogin, deviceName, deviceType, deviceId };
    return this.http.request({ url: endpoints.as.systemMessageSwitch, method: "POST", data });
  }

  isSecurityLoginOpened(): Promise<{ securityLogin: boolean }> {
    return this.http.request({ url: endpoints.as.systemMessageSwitch, method: "GET" });
  }

  getSnsInfo(): Promise<Plain> {
    return this.http.request({ url: endpoints.as.snsInfo, method: "GET" });
  }

  /** @param st The kind of outside account. */
  unBoundSns(st: string): Promise<unknown> {
    return this.http.request({ url: endpoints.as.unBoundSns, method: "POST", urlParams: { st } });
  }

  private async postSecret(url: string, data: Plain): Promise<void> {
    await this.http.request({ url, method: "POST", data, noLog: true });
  }
}
