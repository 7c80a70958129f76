import { BaseInjectClass } from "../core/BaseInjectClass.ts";
import { DataRepository } from "./DataRepository.ts";
import { DataServer } from "./DataServer.ts";

/** Everything of a note that is not its record: where it is kept here, and how it travels. */
export class DataService extends BaseInjectClass {
  readonly dataRepository = this.container.get(DataRepository);
  readonly dataServer = this.container.get(DataServer);
}
