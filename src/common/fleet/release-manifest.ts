import { z } from "zod";

const text = z.string().optional().catch(undefined);

/** On the maker's download site. */
export const manifestPath = "/download/manifest.json";

/** What the maker has published last. */
export const releaseManifestSchema = z.object({
  version: z.coerce.string().min(1).optional().catch(undefined),
  releaseDate: text,
  notes: text,
  androidApk: z.object({ url: text }).optional().catch(undefined),
  /** The studio for computers, as scripts/pack-release.mjs makes it. */
  studio: z.object({ url: z.string(), sha256: z.string().regex(/^[\da-f]{64}$/), signature: z.string() }).optional().catch(undefined),
});
export type ReleaseManifest = z.infer<typeof releaseManifestSchema>;

/** What the publisher signs: an older package can't be passed off as another version. */
export function signedText(version: string, sha256: string): string {
  return `quendrel-studio ${version} ${sha256}`;
}
