import { endpoints } from "../core/endpoints.ts";
import { ServerCalls } from "../core/ServerCalls.ts";
import { ServerEntity } from "./ServerEntity.ts";

/** The choice of a storage server. A move changes nothing here: the old server sends requests on to the new one. */
export class ServerService extends ServerCalls {
  async getServers(): Promise<ServerEntity[]> {
    return ServerEntity.fromPlainList(await this.http.request({ url: endpoints.as.servers, method: "GET" }));
  }

  async changeServer(kbGuid: string, sourceServerGuid: string, targetServerGuid: string): Promise<void> {
    const data = { sourceServerGuid, targetServerGuid };
    await this.http.request({ url: endpoints.as.changeServer, method: "PUT", urlParams: { kbGuid }, data });
  }
}
