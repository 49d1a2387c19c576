import type { VersionChange } from "../version-change.ts";

/** What of a change depends on where the version comes from. */
export type ChangedParts = Pick<VersionChange, "folders" | "files" | "removed" | "commits">;

export interface PublishedVersion {
  version: string;
  /** As the owner reads it beside the version. */
  name: string;
  publishedAt: string;
  notes: string;
  isNewer: boolean;
  /** What keeps this installation from taking it at the moment; "" for nothing. */
  findObstacle(): Promise<string>;
  /** Makes it ready to start in an empty folder, while the studio works on. Throws a reason for the owner. */
  prepare(folder: string): Promise<ChangedParts>;
}

/** Where an installation gets its newer versions from. Throws a reason for the owner. */
export type VersionSource = () => Promise<PublishedVersion>;
