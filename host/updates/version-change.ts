/** What the program that has started this one puts in its place: scripts/updates/change-version.mjs. */
export interface VersionChange {
  /** As the owner reads it. */
  version: string;
  /** The studio's own folder. */
  root: string;
  /** The new version stands there, in "next", and the old one until the new one has started. */
  place: string;
  /** Replaced as a whole. */
  folders: string[];
  /** The other files that are new or changed, and those that go. */
  files: string[];
  removed: string[];
  /** Of a checkout, whose branch goes forward with them. */
  commits?: { from: string; to: string };
  /** It comes back as it was when the new version doesn't start. */
  database: string;
}
