import { z } from "zod";
import { entity } from "../core/BaseEntity.ts";
import { field } from "../core/field.ts";

/** The RSA key pair that seals protected notes: a user's own, or the user's copy of a team's. */
export class CertEntity extends entity("CertEntity", {
  userOrBizGuid: z.string(),
  /** Modulus and public exponent, as decimal digits. */
  n: z.string(),
  e: z.string(),
  /** The private exponent, encrypted with the certificate's password. */
  d: z.string(),
  hint: field.optional(z.string()),
}) {}

/** Servers write "no certificate" in several ways. */
export function holdsCert(record: unknown): record is { n: string } {
  return typeof record === "object" && record !== null && "n" in record && Boolean(record.n) && record.n !== "null";
}
