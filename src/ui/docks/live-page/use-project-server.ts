import { useCallback, useEffect, useMemo, useRef, useState, type RefObject } from "react";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { chatStore } from "#conversation/session/chat-store.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

export interface ProjectServer {
  folder: string;
  state: "unknown" | "stopped" | "starting" | "running";
  /** Where it answers, "" while it doesn't. */
  url: string;
  /** Another one after each start. */
  pid: number | undefined;
  /** Why it didn't start. */
  error: string;
}

const lookEveryMs = 2000;
const unknownIn = (folder: string): ProjectServer => ({ folder, state: "unknown", url: "", pid: undefined, error: "" });

/** The development server of a folder, whoever starts it, for as long as `place` is seen. */
export function useProjectServer(folder: string, place: RefObject<HTMLElement | null>): [server: ProjectServer, start: () => void] {
  const [known, setServer] = useState(() => unknownIn(folder));
  /** Which folder is asked about at the moment. */
  const asked = useRef("");

  const ask = useCallback(async (action: "status" | "start") => {
    const manage = getShellBridge()?.qaManageDevServer;
    if (!manage || asked.current === folder) return;
    asked.current = folder;
    if (action === "start") setServer({ ...unknownIn(folder), state: "starting" });
    let reply = await manage({ action, cwd: folder }).catch(asFailure);
    // While the agent works, its next edit would have the server start again and again.
    const isOutdated = "isOutdated" in reply && reply.isOutdated && chatStore.getState().busySessionId === null;
    if (isOutdated && asked.current === folder) reply = await manage({ action: "start", cwd: folder }).catch(asFailure);
    if (asked.current !== folder) return;
    asked.current = "";
    setServer((before) => next(before.folder === folder ? before : unknownIn(folder), reply, action));
  }, [folder]);

  useEffect(() => {
    const look = () => {
      if (!document.hidden && place.current?.checkVisibility()) void ask("status");
    };
    look();
    const timer = setInterval(look, lookEveryMs);
    return () => {
      clearInterval(timer);
      asked.current = "";
    };
  }, [ask, place]);

  const server = useMemo(() => (known.folder === folder ? known : unknownIn(folder)), [known, folder]);
  return [server, () => void ask("start")];
}

function next(before: ProjectServer, reply: DevServerReply | { ok: false; error: string }, action: "status" | "start"): ProjectServer {
  const { folder } = before;
  if (reply.ok && "running" in reply && reply.running && reply.url) {
    const isSame = before.state === "running" && before.url === reply.url && before.pid === reply.pid;
    return isSame ? before : { folder, state: "running", url: reply.url, pid: reply.pid, error: "" };
  }
  if (!reply.ok && action === "start") return { ...unknownIn(folder), state: "stopped", error: reply.error ?? "" };
  // It is about to come up, or to come back.
  if (!reply.ok) return before.state === "unknown" ? { ...before, state: "starting" } : before;
  return before.state === "stopped" ? before : { ...unknownIn(folder), state: "stopped" };
}
