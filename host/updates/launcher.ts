import type { VersionChange } from "./version-change.ts";

/** The program that has started this one, and can start another version in its place: scripts/updates/run-studio.mjs. */
export interface Launcher {
  tellReady(): void;
  /** It ends this program first. */
  changeVersion(change: VersionChange): void;
  onNotice(listener: (notice: string) => void): void;
  /** Also when it has been killed. */
  onEnd(listener: () => void): void;
}

/** Null where the host was started by itself, as tests do. */
export function findLauncher(): Launcher | null {
  if (!process.connected || !process.send) return null;
  const tell = (message: unknown) => void process.send?.(message);
  return {
    tellReady: () => tell("ready"),
    changeVersion: (change) => tell({ change }),
    onNotice: (listener) => process.on("message", (message: { notice?: string }) => void (message.notice && listener(message.notice))),
    onEnd(listener) {
      process.on("message", (message) => message === "end" && listener());
      process.once("disconnect", listener);
    },
  };
}
