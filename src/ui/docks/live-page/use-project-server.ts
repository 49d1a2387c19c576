import { useCallback, useEffect, useMemo, useRef, useState, type RefObject } from "react";
import type { DevServerReply } from "#common/operations/coder-operations.ts";
import { asFailure } from "#platform/shell/as-failure.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { noteFolderOfApp } from "#workbench/card-context/app-folders.ts";
import { noteRunningApp } from "#workbench/card-context/running-apps.ts";

export interface ProjectServer {
  folder: string;
  state: "unknown" | "stopped" | "starting" | "running";
  /** Where it answers, "" while it doesn't. */
  url: string;
  /** Why it didn't start. */
  error: string;
}

const lookEveryMs = 2000;
/** By folder, for the next screen that shows it: it looks again at once. */
const lastSeen = new Map<string, ProjectServer>();
const unknownIn = (folder: string): ProjectServer => ({ folder, state: "unknown", url: "", error: "" });

/** The development server of a folder, whoever starts it, for as long as `place` is seen. */
export function useProjectServer(folder: string, place: RefObject<HTMLElement | null>): [server: ProjectServer, start: () => void] {
  const [known, setServer] = useState(() => lastSeen.get(folder) ?? unknownIn(folder));
  /** Only the answer to the last question counts. */
  const lastQuestion = useRef(0);
  const isStarting = useRef(false);

  const ask = useCallback(async (action: "status" | "start") => {
    const manage = getShellBridge()?.qaManageDevServer;
    if (!manage || isStarting.current) return;
    const question = ++lastQuestion.current;
    isStarting.current = action === "start";
    if (action === "start") setServer({ ...unknownIn(folder), state: "starting" });
    const reply = await manage({ action, cwd: folder }).catch(asFailure);
    if (question !== lastQuestion.current) return;
    isStarting.current = false;
    setServer((before) => next(before.folder === folder ? before : unknownIn(folder), reply, action));
  }, [folder]);

  useEffect(() => {
    let timer: number | undefined;
    let isOver = false;
    const look = async () => {
      if (!document.hidden && place.current?.checkVisibility()) await ask("status");
      if (!isOver) timer = window.setTimeout(look, lookEveryMs);
    };
    void look();
    return () => {
      isOver = true;
      clearTimeout(timer);
      lastQuestion.current += 1;
      isStarting.current = false;
    };
  }, [ask, place]);

  const server = useMemo(() => (known.folder === folder ? known : (lastSeen.get(folder) ?? unknownIn(folder))), [known, folder]);
  useEffect(() => {
    if (known.state === "running" || known.state === "stopped") lastSeen.set(known.folder, known);
    if (known.state !== "unknown") noteRunningApp(known.folder, known.url);
    if (known.url) noteFolderOfApp(known.url, known.folder);
  }, [known]);
  return [server, () => void ask("start")];
}

function next(before: ProjectServer, reply: DevServerReply | { ok: false; error: string }, action: "status" | "start"): ProjectServer {
  const { folder } = before;
  const error = reply.error ?? "";
  if (reply.ok && "running" in reply && reply.running && reply.url) {
    const isSame = before.state === "running" && before.url === reply.url;
    return isSame ? before : { folder, state: "running", url: reply.url, error: "" };
  }
  if (!reply.ok && action === "start") return { ...unknownIn(folder), state: "stopped", error };
  // It is about to come up, or to come back.
  if (!reply.ok) return before.state === "unknown" ? { ...before, state: "starting" } : before;
  // What kept it from starting still holds, unless something newer does.
  return before.state === "stopped" && (!error || before.error === error) ? before : { ...unknownIn(folder), state: "stopped", error };
}
