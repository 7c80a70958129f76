import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";

/** One named setting: a row of "settings2". Settings never leave this installation. */
export class SettingsEntity extends entity("SettingsEntity", {
  key: z.string(),
  value: z.string(),
  /** "sdk" for the data layer's own, "default" for the application's preferences. */
  category: z.string(),
  sync: z.number(),
}) {}
