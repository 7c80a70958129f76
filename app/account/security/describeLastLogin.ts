import dayjs from "dayjs";
import type { LoginDevice } from "../../../sdk/index.ts";

/** When the device last signed in and, as far as the server knows, from where. */
export function describeLastLogin({
  lastLoginTime,
  ip,
  city,
}: Pick<LoginDevice, "lastLoginTime" | "ip" | "city">): string {
  const time = dayjs(lastLoginTime).format("YYYY-MM-DD HH:mm");
  if (!ip || !city) return time;
  const [country, , region] = city.split("|");
  // The server writes "0" for a field that it doesn't know.
  return [time, country, region, ip].filter((part) => part && part !== "0").join(" ");
}
