import { z } from "zod";

/** Rules for the fields of an entity. Servers write a missing value as null or leave it out: both read alike. */
export const field = {
  optional: <Rule extends z.ZodType>(rule: Rule) =>
    rule
      .nullish()
      .transform((value) => value ?? undefined)
      .optional(),

  /** With a default, which a function makes anew for each record. */
  or: <Value>(rule: z.ZodType<Value>, fallback: NoInfer<Value> | (() => NoInfer<Value>)) =>
    rule.nullish().transform((value): Value => value ?? (fallback instanceof Function ? fallback() : fallback)),

  /** 1 for true, else 0, since a database can't index booleans. */
  flag: z
    .unknown()
    .optional()
    .transform((value): number => (value === true || value === 1 ? 1 : 0)),
};
