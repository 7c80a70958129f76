import type { Container } from "./Container.ts";
import type { HttpClient } from "./HttpClient.ts";

/** Base of the classes that hold a domain's requests. */
export abstract class ServerCalls {
  protected readonly http: HttpClient;

  constructor(container: Container) {
    this.http = container.get("common.http");
  }
}
