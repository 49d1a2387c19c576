import { someNames } from "../text/some-names.ts";

/** Of a change that was taken back: which files keep what somebody has written there since. "" for none. */
export function describeFilesThatStay(files: readonly string[], mostNamed = 5): string {
  return files.length > 0 ? `${someNames(files, mostNamed)} ${files.length > 1 ? "stay as they are" : "stays as it is"}: somebody has written in the same place since.` : "";
}
