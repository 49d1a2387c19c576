import { z } from "zod";
import { entriesByName, withUnread } from "#common/stored/entries.ts";
import { windowStore } from "#platform/storage/window-store.ts";
import { withoutTypedSecrets } from "../../../chat/secure/typed-secret.ts";
import { editedPlanSchema, keepDraft } from "./kept-drafts.ts";

const screenSchema = z.object({
  page: z.enum(["text", "changes", "notes", "effort"]).optional(),
  /** What he reads of the text. */
  part: z.string().optional(),
  /** While it is there, the plan is open in the editor. */
  edited: editedPlanSchema.optional(),
  note: z.string().optional(),
  wish: z.string().optional(),
});
/** How the owner left a plan: what he was looking at, and what he has typed and not sent off yet. */
export type PlanScreen = z.infer<typeof screenSchema>;
export type PlanScreens = Readonly<Record<string, PlanScreen>>;

const key = "daravor_plan_screens_v1";
/** Writing a long plan again for each letter would slow the typing down. */
const pauseMs = 300;
let timer: ReturnType<typeof setTimeout> | undefined;
let atStart: PlanScreens = {};
let latest: PlanScreens = {};
const writtenIn = new Set<string>();

/** What the owner has begun outlasts a reload, in this window. The text of the plan that he has `written` in outlasts the window, too. */
export function keepScreensSoon(screens: PlanScreens, written?: string): void {
  latest = screens;
  if (written) writtenIn.add(written);
  clearTimeout(timer);
  timer = setTimeout(storeLatest, pauseMs);
  addEventListener("pagehide", storeLatest);
}

export function readKeptScreens(): PlanScreens {
  atStart = windowStore.readJson(key, entriesByName(screenSchema)) ?? {};
  return atStart;
}

function storeLatest(): void {
  // The browser writes it to the disk, where no secret may stand.
  const text = JSON.stringify(withUnread(latest, atStart), (_name, value: unknown) => (typeof value === "string" ? withoutTypedSecrets(value) : value));
  windowStore.write(key, text);
  if (writtenIn.size === 0) return;
  const harmless = JSON.parse(text) as PlanScreens;
  for (const planKey of writtenIn) keepDraft(planKey, harmless[planKey]?.edited);
  writtenIn.clear();
}
