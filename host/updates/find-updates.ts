/*
 * Chooses where newer versions come from and joins that source with the launcher. A clone that
 * follows a server's branch takes commits; otherwise a built installation takes signed releases,
 * if the build was given both a site and a key. The same preparation serves either source.
 */
import { existsSync } from "node:fs";
import { join } from "node:path";
import { commitsOf, isCheckout } from "./sources/checkout.ts";
import { Preparation } from "./sources/preparation.ts";
import { releasesOf } from "./sources/released-build.ts";
import type { VersionSource } from "./sources/version-source.ts";
import { StudioUpdates } from "./studio-updates.ts";
import type { Launcher } from "./launcher.ts";

type UpdateOptions = Omit<ConstructorParameters<typeof StudioUpdates>[0], "findPublished" | "launcher"> & {
  programs: ConstructorParameters<typeof Preparation>[1];
  launcher: Pick<Launcher, "changeVersion"> | null;
};

/** Null where this installation has no place for newer versions, or nobody could start one. */
export function findUpdates({ launcher, programs, ...options }: UpdateOptions): StudioUpdates | null {
  // Without a launcher no source is looked for, as nothing could start the new version.
  const findPublished = launcher && findSource(options, programs);
  return findPublished ? new StudioUpdates({ ...options, launcher, findPublished }) : null;
}

function findSource({ root, version }: Pick<UpdateOptions, "root" | "version">, programs: UpdateOptions["programs"]): VersionSource | null {
  const { VITE_DOWNLOAD_SITE_URL: site = "", VITE_RELEASE_KEY: publicKey = "" } = import.meta.env;
  // The next build gets what this one was given.
  const settings = Object.entries(import.meta.env).filter(([name, value]) => name.startsWith("VITE_") && value);
  const preparation = new Preparation(root, programs, Object.fromEntries(settings) as Record<string, string>);
  if (isCheckout(root)) return commitsOf(root, preparation);
  // A folder with sources that isn't such a clone gets nothing, so a release is never laid over
  // someone's working copy.
  if (!site || !publicKey || existsSync(join(root, "src"))) return null;
  return releasesOf({ address: site.trim().replace(/\/+$/, ""), publicKey }, version, preparation);
}
