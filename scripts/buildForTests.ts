import { buildIfStale } from "./prepare.mjs";

/** Global set-up of the journeys, which drive the built application. */
export default function buildForTests(): void {
  buildIfStale();
}
