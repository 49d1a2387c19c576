import { isOwnerWorkstation } from "../system-playbooks/system-playbook-registry.ts";
import { hiveBreaker } from "./hive-breaker.ts";
import { hiveFetch, queryOf } from "./hive-client.ts";
import { ensureHiveSession } from "./hive-session.ts";
import { takeInSystemPlaybooks } from "./incoming/take-in-system-playbooks.ts";
import { taskForOthers } from "./outgoing/words-for-others.ts";

const shortestPrompt = 10;
const longestQuery = 600;
const mostTaken = 2;
const answerMs = 2_800;

/** Brings the recipes that fit a prompt. They are there for its later steps. */
export async function fetchTopSystemPlaybooks({ userPrompt, codingExecutionMode = "director", botRole = "general" }: {
  userPrompt: string;
  codingExecutionMode?: string;
  botRole?: string;
}): Promise<void> {
  if (isOwnerWorkstation() || userPrompt.trim().length < shortestPrompt || hiveBreaker.isOffline()) return;
  const words = taskForOthers(userPrompt).slice(0, longestQuery);
  if (!words || !(await ensureHiveSession())) return;
  const query = queryOf({ q: words, mode: codingExecutionMode, role: botRole });
  const reply = await hiveFetch(`/api/hive/system-playbooks?${query}`, {}, { timeoutMs: answerMs });
  const playbooks = reply?.["ok"] === true ? reply["playbooks"] : [];
  if (Array.isArray(playbooks)) await takeInSystemPlaybooks(playbooks.slice(0, mostTaken));
}
