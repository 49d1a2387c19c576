import { randomUUID } from "node:crypto";
import type { DevToolsSession } from "../browser/page-session.ts";
import { agentWorldName } from "../page-driver/page-document.ts";
import keptRecordsScript from "./kept-records.js?raw";
import pageRecordsScript from "./page-records.js?raw";

/** By a name that no page can look out for. */
const eventName = `r${randomUUID()}`;
const withEventName = (script: string) => script.replaceAll("daravor-record", eventName);

/**
 * Has a page's errors, warnings and requests kept as `__vyraDevTools` in the agent's world. For this, functions of the
 * page are wrapped: real Chrome, where sites look closely at the browser, is left alone.
 */
export function keepPageRecords(session: DevToolsSession): void {
  const add = (source: string, worldName?: string) =>
    session.send("Page.addScriptToEvaluateOnNewDocument", { source: withEventName(source), worldName }).catch(() => {});
  void add(keptRecordsScript, agentWorldName);
  void add(pageRecordsScript);
}
