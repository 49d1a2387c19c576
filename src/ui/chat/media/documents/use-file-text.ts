import { useEffect, useState } from "react";
import { readBeginning, type FileBeginning } from "./read-beginning.ts";

/** The beginning of a text file; null while it loads, or has no address yet. */
export function useFileText(address: string | null): FileBeginning | "failed" | null {
  const [loaded, setLoaded] = useState<{ address: string | null; file: FileBeginning | "failed" } | null>(null);
  useEffect(() => {
    if (address === null) return;
    const left = new AbortController();
    readBeginning(address, left.signal).then(
      (file) => setLoaded({ address, file }),
      () => left.signal.aborted || setLoaded({ address, file: "failed" }),
    );
    return () => left.abort();
  }, [address]);
  return loaded?.address === address ? loaded.file : null;
}
