import { Locker } from "../../base/index.ts";

/** The one lock of a page or worker, held while it signs in again silently. Take it from the global container. */
export class LockerService {
  readonly awaitLock = new Locker();
}
