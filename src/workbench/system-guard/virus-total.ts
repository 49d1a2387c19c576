/*
 * Asks VirusTotal for its scanners' counts on a file hash and keeps the API key for that. The key
 * is loaded from and saved to the shell's vault where the shell offers one, otherwise it is held
 * in a variable of this module. The lookup doesn't read the key itself: the caller passes it in,
 * and gets back either counts or an error text.
 */
import { z } from "zod";
import type { Outcome } from "#common/operations/operation-types.ts";
import { request } from "#platform/http/request.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

const keyName = "daravor_vt_hash_key_v1";
const filesAddress = "https://www.virustotal.com/api/v3/files/";
const longestWaitMs = 20_000;

/**
 * A count that is missing or isn't a number becomes 0, so one odd field doesn't spoil the answer.
 * A missing object around the counts still fails the schema.
 */
const count = z.number().catch(0);
const answerSchema = z.object({
  data: z.object({ attributes: z.object({ last_analysis_stats: z.object({ malicious: count, suspicious: count, harmless: count, undetected: count }) }) }),
});

const refusals: Partial<Record<number, string>> = {
  401: "VirusTotal doesn't take this key.",
  429: "VirusTotal takes no more questions for now. Try again later.",
};

/** Without a vault, for as long as this window stands. */
let keyOfWindow = "";

export async function readVirusTotalKey(): Promise<string> {
  const saved = await getShellBridge()?.vaultLoadSettingsSecrets?.().catch(() => null);
  // A saved "" isn't nullish, so it wins over the window's key. Only a failed load or a missing
  // entry falls through.
  return saved?.[keyName] ?? keyOfWindow;
}

/** "" takes it away. */
export async function saveVirusTotalKey(key: string): Promise<void> {
  const save = getShellBridge()?.vaultSaveSettingsSecrets;
  // A rejected save reaches the caller, and the key isn't kept in the window instead.
  if (save) await save({ [keyName]: key.trim() });
  else keyOfWindow = key.trim();
}

export type HashVerdict = Outcome<{ found: boolean; malicious: number; suspicious: number; harmless: number }>;

/** What many virus scanners say of a program. Only the hash leaves the computer. */
export async function lookUpHash(sha256: string, apiKey: string): Promise<HashVerdict> {
  const answer = await request(filesAddress + encodeURIComponent(sha256), { via: "host", headers: { "x-apikey": apiKey }, firstByteMs: longestWaitMs, silenceMs: longestWaitMs });
  if (!answer.ok) {
    if (answer.reason !== "status") return { ok: false, error: answer.error };
    const { status } = answer.response;
    // A 404 is an answer, not a failure: the hash isn't known there. Its zeros say nothing of the
    // file, so look at `found` before the counts.
    return status === 404 ? { ok: true, found: false, malicious: 0, suspicious: 0, harmless: 0 } : { ok: false, error: refusals[status] ?? answer.error };
  }
  // A body that isn't JSON becomes null, which the schema refuses, so both cases end in the same
  // error.
  const { data } = answerSchema.safeParse(await answer.response.json().catch(() => null));
  if (!data) return { ok: false, error: "VirusTotal's answer can't be read." };
  const { malicious, suspicious, harmless, undetected } = data.data.attributes.last_analysis_stats;
  // Of a file, most scanners only say that they have found nothing.
  return { ok: true, found: true, malicious, suspicious, harmless: harmless + undetected };
}
