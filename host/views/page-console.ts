import { format } from "node:util";
import type { Protocol } from "devtools-protocol";
import type { DevToolsSession } from "../browser/page-session.ts";
import type { PageRecorder } from "./page-recorder.ts";
import type { TellEvent } from "./view-event.ts";

const longestMessage = 10_000;
const mostASecond = 200;
const levels: Partial<Record<Protocol.Runtime.ConsoleAPICalledEvent["type"], "debug" | "warning" | "error">> = {
  debug: "debug", warning: "warning", error: "error", assert: "error",
};

/** Tells, and keeps, what a page writes to its console, and the errors that nothing in it has caught. */
export function hearConsole(session: DevToolsSession, tellAll: TellEvent, records: Pick<PageRecorder, "keep">): void {
  const tell = withoutFloods(tellAll);
  // What the agent's scripts write is none of the page's.
  const agentWorlds = new Set<number>();
  session.on("Runtime.executionContextCreated", ({ context }) => {
    if (!context.auxData?.isDefault) agentWorlds.add(context.id);
  });
  session.on("Runtime.executionContextsCleared", () => agentWorlds.clear());

  session.on("Runtime.consoleAPICalled", ({ type, args, stackTrace, executionContextId }) => {
    if (agentWorlds.has(executionContextId)) return;
    const message = consoleText(args).slice(0, longestMessage);
    const level = levels[type] ?? "info";
    const place = placeOf(stackTrace?.callFrames.find(({ url }) => url));
    tell({ type: "console-message", level, message, ...place });
    if (level === "error" || level === "warning") records.keep("consoleLogs", `[${level === "error" ? level : "warn"}] ${describeAt(message, place)}`);
  });
  session.on("Runtime.exceptionThrown", ({ exceptionDetails }) => {
    const { text, exception, executionContextId = 0 } = exceptionDetails;
    if (agentWorlds.has(executionContextId)) return;
    const message = `${text} ${exception ? toText(exception) : ""}`.trim().slice(0, longestMessage);
    const place = placeOf(exceptionDetails.url ? exceptionDetails : exceptionDetails.stackTrace?.callFrames.find(({ url }) => url));
    tell({ type: "console-message", level: "error", message, ...place });
    records.keep("exceptions", describeAt(message, place));
  });
}

/** A page that writes without end must not keep the studio busy: what is too much in a second is dropped. */
function withoutFloods(tell: TellEvent): TellEvent {
  let second = 0;
  let told = 0;
  return (event) => {
    const now = Math.floor(performance.now() / 1000);
    if (now !== second) [second, told] = [now, 0];
    told += 1;
    if (told <= mostASecond) tell(event);
  };
}

/** As a console shows it: frameworks write "%s" where their words are to stand, and "%o" for an error, of which only a text is left here. */
export function consoleText(args: readonly Protocol.Runtime.RemoteObject[]): string {
  const [first = "", ...others] = args.map(toText);
  return args[0]?.type === "string" ? format(first.replace(/%o/gi, "%s"), ...others) : [first, ...others].join(" ");
}

function toText({ value, unserializableValue, description, type }: Protocol.Runtime.RemoteObject): string {
  return value === undefined ? unserializableValue ?? description ?? type : String(value);
}

/** Without the way that led there. The place comes first, where a long message can't push it out. */
function describeAt(message: string, { source, line }: { source: string; line: number }): string {
  const [words = ""] = message.split("\n    at ");
  return source ? `${source}:${line} ${words}` : words;
}

function placeOf(place: { url?: string; lineNumber: number } | undefined): { source: string; line: number } {
  return { source: place?.url ?? "", line: (place?.lineNumber ?? -1) + 1 };
}
