/*
 * Builds two texts for the model: an index of the newest archived tasks, and the archived messages
 * found for one request. Both add entries until a budget of characters is spent, and both return
 * an empty string when there is nothing to show, so that no bare wrapper is sent.
 */
import type { TaskCapsule } from "#common/operations/chat-archive-operations.ts";
import { findPlace } from "#common/search/find-place.ts";
import { firstCharacters } from "#common/text/first-characters.ts";
import { localMinute } from "#common/text/local-day.ts";
import { oneLine } from "#common/text/one-line.ts";
import { excerpt } from "#common/text/shorten.ts";
import type { ColdSearchHit } from "./cold-archive.ts";
import { capsuleIndexBudget, recallBlockBudget } from "./memory-limits.ts";
import { formatCapsuleLine, withoutStudioTags } from "./task-capsule.ts";

/** The newest archived tasks, so that the model knows what it could ask for. */
export function buildCapsuleIndexBlock(capsules: readonly TaskCapsule[], excludedDomains: readonly string[] = []): string {
  const excluded = excludedDomains.map((domain) => domain.toLowerCase()).filter(Boolean);
  // Relies on capsules that come oldest first, so the last three are the newest. They are written
  // newest first, so a spent budget costs the oldest.
  const kept = capsules.filter(({ domainScope }) => !excluded.includes(domainScope.toLowerCase())).slice(-3);
  if (kept.length === 0) return "";
  const opening =
    '<cold_task_capsule_index note="Archived tasks only; call search_cold_history ONLY if user asks">';
  const closing = "</cold_task_capsule_index>";
  const lines: string[] = [];
  let used = opening.length;
  for (const capsule of kept.toReversed()) {
    const room = capsuleIndexBudget - used - closing.length - 2;
    if (room < 50) break;
    const line = formatCapsuleLine(capsule);
    const fitting = line.length > room ? `${firstCharacters(line, Math.max(40, room - 3))}...` : line;
    lines.push(fitting);
    used += fitting.length + 1;
  }
  return [opening, ...lines, closing].join("\n");
}

/** Archived messages for one request, found for that query. */
export function buildColdRecallBlock(hits: readonly ColdSearchHit[], gate: string, query = ""): string {
  const opening =
    `<cold_storage_recall gate="${gate}" ephemeral="1_turn">\n`
    + "Verified Historical Turns Retrieved from Cold Storage (reference only to answer the user’s recall question — DO NOT resume archived tasks unless explicitly asked):";
  const lines: string[] = [];
  let used = opening.length;
  for (const { message } of hits.slice(0, 5)) {
    const time = localMinute(message.timestamp || Date.now());
    const domain = message.missionDomainScope ? ` | domain=${message.missionDomainScope}` : "";
    // The 90 is kept for the role, time and domain in front of the text. With 2000 characters
    // used, 310 remain for the message.
    const room = Math.min(420, recallBlockBudget - used - 90);
    if (room < 60) break;
    const text = oneLine(withoutStudioTags(message.content));
    const fitting = text.length > room ? partAbout(query, text, room) : text;
    const line = `• [${message.role.toUpperCase()} @ ${time}${domain}]: ${fitting}`;
    // A long domain can outgrow the 90, so the finished line is measured again, with 30 left for
    // the closing tag.
    if (used + line.length + 30 > recallBlockBudget) break;
    lines.push(line);
    used += line.length + 1;
  }
  return lines.length > 0 ? [opening, ...lines, "</cold_storage_recall>"].join("\n") : "";
}

/** The plumber's number may stand at the end of a long list. */
function partAbout(query: string, text: string, length: number): string {
  const place = query ? findPlace(text, query) : undefined;
  // A quarter of the length goes before the place found. For 400 of 1000 characters, a place at
  // 900 would start at 800 and is pulled back to 600, so the part stays full; a place at 50 starts
  // at 0.
  const start = Math.max(0, Math.min((place?.from ?? 0) - Math.floor(length / 4), text.length - length));
  return excerpt(text, start, start + length, "...");
}
