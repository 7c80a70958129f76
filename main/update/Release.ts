import { z } from "zod";

export const releaseSchema = z.object({
  version: z.string().regex(/^\d+\.\d+\.\d+$/),
  /** By system and processor, such as "linux-x64". An address may be relative to the feed; the digest is Base64. */
  installers: z.record(z.string(), z.object({ url: z.string(), sha512: z.string() })),
});

/** What the update feed says of its newest release. */
export type Release = z.infer<typeof releaseSchema>;
