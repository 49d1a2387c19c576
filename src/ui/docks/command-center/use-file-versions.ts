import { useEffect, useState } from "react";
import type { FileVersion } from "#common/operations/git-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

interface FileVersions {
  /** The newest first. */
  versions: readonly FileVersion[];
  /** The newest that isn't what stands there now. */
  newestOther: string | null;
}

const none: FileVersions = { versions: [], newestOther: null };

/** Earlier versions of some files; null while the host still looks. */
export function useFileVersions(cwd: string, files: readonly string[]): FileVersions | null {
  const [listed, setListed] = useState<FileVersions & { of: string }>();
  const wanted = files.join("\n");
  const of = `${cwd}\n${wanted}`;
  useEffect(() => {
    let isCurrent = true;
    void getShellBridge()?.gitListVersions?.({ cwd, files: wanted.split("\n").filter(Boolean) }).catch(asFailure).then((answer) => {
      if (isCurrent) setListed({ ...(answer.ok ? answer : none), of });
    });
    return () => void (isCurrent = false);
  }, [cwd, wanted, of]);
  return listed?.of === of ? listed : null;
}
