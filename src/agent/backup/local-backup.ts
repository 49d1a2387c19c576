import { z } from "zod";
import { officialBots } from "#bots/catalogue/official-bot-catalogue.ts";
import { fileCopyOf, withWhatStayed } from "#bots/database/bot-db-snapshot.ts";
import { BotRecordsStore } from "#bots/database/bot-records-store.ts";
import { asHere, asInCloud } from "#bots/database/cloud-places.ts";
import { openBotDatabase } from "#bots/database/open-bot-database.ts";
import { normalizeStudioCharacterId, readStudioCharacter, writeStudioCharacter } from "#bots/faces/studio-character.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { botRecordSchema, type BotRecord } from "#bots/manager/bot-records.ts";
import type { FaceCategory } from "#common/bots/face-bundle.ts";
import { noBotDbChanges, type BotDbChanges } from "#common/bots/bot-database.ts";
import { botIdPattern } from "#common/net/bot-files.ts";
import { planArtifactSchema } from "#common/plans/plan-record.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { isSame } from "#common/stored/merge-copies.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { projectHub } from "#projects/hub/project-hub.ts";
import type { AppSettings } from "#settings/app-settings.ts";
import { compareSettings, settingsForFile, withSavedSettings } from "#settings/saved-settings.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { memorySchema } from "../browser/core/agent-memories.ts";
import { folderOf, readBotFiles, withFiles, withoutPlaces } from "./bot-files.ts";
import { bringBackChats, compareChats, readOwnersChats, savedChatSchema, type SavedChat } from "./owners-chats.ts";
import { bringBackNotes, compareNotes, readOwnersNotes, type OwnersNotes } from "./owners-notes.ts";
import { missingProjects, readOwnersProjects, savedProjectSchema, type SavedProject } from "./owners-projects.ts";

const fields = z.record(z.string(), z.unknown());
const localBackupSchema = z.object({
  exportedAt: z.string(),
  bots: entriesOf(botRecordSchema),
  /** By bot, the art style that the owner has chosen for its face. */
  faceStyles: z.record(z.string(), z.string()).catch({}),
  settings: fields,
  /** What bots keep. Files of earlier versions have none. */
  records: z.object({ uiStates: fields, collections: fields, localOnlyPrivacyByKey: fields }).catch({ uiStates: {}, collections: {}, localOnlyPrivacyByKey: {} }),
  files: z.record(z.string(), z.string()).catch({}),
  memories: entriesOf(memorySchema).catch([]),
  plans: entriesOf(planArtifactSchema).catch([]),
  chats: entriesOf(savedChatSchema).catch([]),
  projects: entriesOf(savedProjectSchema).catch([]),
});
export type LocalBackup = z.infer<typeof localBackupSchema>;

type BotData = Omit<BotDbChanges, "lastCloudSyncByWorkspace">;

/** What a file would change here. */
export interface ComparedBackup {
  /** It isn't here, or only as it came with the studio. */
  missing: BackupParts;
  /** The owner has deleted it here. */
  deleted: BackupParts;
  /** It stands here as well, in another state. */
  other: BackupParts;
}

interface BackupParts extends OwnersNotes {
  bots: readonly BotRecord[];
  data: BotData;
  settings: Readonly<Record<string, unknown>>;
  chats: readonly SavedChat[];
  projects: readonly SavedProject[];
}

/** What the owner, or a bot itself, makes of one. All else says how it is used. */
const madeFields = [
  "name", "systemPrompt", "shortDescription", "customFeatures", "trustedUrls", "criticRules", "routine", "stateMarkdown",
  "facePresetId", "customAvatarUrl", "customFrames", "voiceProfile", "voiceIdOverride",
] as const;

/** Everything for a new computer but secrets and the projects' files. */
export async function makeLocalBackup(): Promise<LocalBackup> {
  const { bots } = botManager.getState();
  const notes = await readOwnersNotes();
  return {
    exportedAt: new Date().toISOString(),
    bots: [...bots],
    faceStyles: faceStylesOf(bots),
    settings: settingsForFile(loadSettings()),
    records: asInCloud(fileCopyOf(await openBotDatabase())),
    files: await readBotFiles(bots),
    memories: [...notes.memories],
    plans: [...notes.plans],
    chats: await readOwnersChats(),
    projects: readOwnersProjects(),
  };
}

/** Null for any other file. */
export function readLocalBackup(text: string): LocalBackup | null {
  const { data } = localBackupSchema.safeParse(parseJson(text));
  return data ? { ...data, bots: data.bots.filter(({ id }) => botIdPattern.test(folderOf(id))) } : null;
}

/** `unanswered` are the settings of an owner who has passed over the first questions: nothing of them is his choice. */
export async function compareBackup(backup: LocalBackup, unanswered?: AppSettings): Promise<ComparedBackup> {
  const { bots, records, settings, memories, plans, chats, projects } = backup;
  await projectHub.whenLoaded();
  const database = await openBotDatabase();
  const here = new Map(botManager.getState().bots.map((bot) => [bot.id, bot]));
  const delivered = new Map(officialBots().map((bot) => [bot.id, bot]));
  const isNew = ({ id }: BotRecord) => {
    const [bot, official] = [here.get(id), delivered.get(id)];
    return !bot || (official !== undefined && !readStudioCharacter(id) && isSame(madeOf(bot), madeOf(official)));
  };
  const changed = bots.filter((bot) => {
    const style = faceStyleOf(bot, backup);
    return !isSame(madeOf(bot), madeOf(here.get(bot.id))) || (style !== undefined && style !== readStudioCharacter(bot.id));
  });

  const data = compareData(readData(records), database.store);
  const { free, chosen } = compareSettings(settings, loadSettings(), unanswered);
  const notes = await compareNotes({ memories, plans });
  const { missing, deleted } = await compareChats(chats);
  return {
    missing: { bots: changed.filter(isNew), data: data.missing, settings: free, ...notes.missing, chats: missing, projects: missingProjects(projects) },
    deleted: { bots: [], data: noBotDbChanges(), settings: {}, memories: [], plans: [], chats: deleted, projects: [] },
    other: { bots: changed.filter((bot) => !isNew(bot)), data: data.other, settings: chosen, ...notes.other, chats: [], projects: [] },
  };
}

/** Puts it in the place of what is here. */
export async function bringBack({ bots, data, settings, memories, plans, chats, projects }: BackupParts, backup: LocalBackup): Promise<void> {
  // Chats, plans and records then find theirs.
  if (projects.length > 0) await projectHub.addFromElsewhere(projects);
  // A bot then finds its own.
  await bringBackChats(chats);
  for (const bot of bots) {
    const style = faceStyleOf(bot, backup);
    if (style) writeStudioCharacter(bot.id, style);
  }
  await botManager.bringBackBots(await Promise.all(bots.map((bot) => withFiles(asNewHere(bot), backup.files))));
  const database = await openBotDatabase();
  database.bringBack(asHere(data));
  const outcomes = [await database.whenSaved(), await updateSettings((current) => withSavedSettings(current, settings))];
  for (const outcome of outcomes) if (!outcome.ok) throw new Error(outcome.error);
  await bringBackNotes({ memories, plans });
}

export function countRecords({ data: { uiStates, collections } }: BackupParts): number {
  return Object.keys(uiStates).length + Object.keys(collections).length;
}

/** Its chat may not be on this computer, and what it wanted to say was said there. */
function asNewHere(bot: BotRecord): BotRecord {
  const hasChat = bot.conversationId !== undefined && findSession(bot.conversationId) !== undefined;
  return { ...bot, conversationId: hasChat ? bot.conversationId : undefined, hasUnreadAlert: false, alertReason: undefined, pendingSpokenAlert: undefined };
}

/** What this version can read of it, in the projects of this computer. */
function readData(records: LocalBackup["records"]): BotData {
  return new BotRecordsStore(() => {}).mergeLoadedStore(asHere(records));
}

function compareData(saved: BotData, here: BotData & Parameters<typeof withWhatStayed>[1]): { missing: BotData; other: BotData } {
  const { uiStates, collections } = withWhatStayed(saved, here);
  const [missing, other] = [noBotDbChanges(), noBotDbChanges()];
  missing.localOnlyPrivacyByKey = saved.localOnlyPrivacyByKey;
  for (const [key, entry] of Object.entries(uiStates)) {
    const known = here.uiStates[key];
    if (!known) missing.uiStates[key] = entry;
    else if (!isSame(known.state, entry.state)) other.uiStates[key] = entry;
  }
  for (const [key, entry] of Object.entries(collections)) {
    const known = here.collections[key];
    if (!known || known.deleted) missing.collections[key] = entry;
    else if (!isSame(known.record, entry.record)) other.collections[key] = entry;
  }
  return { missing, other };
}

function faceStylesOf(bots: readonly BotRecord[]): LocalBackup["faceStyles"] {
  return Object.fromEntries(bots.flatMap(({ id }) => {
    const style = readStudioCharacter(id);
    return style ? [[id, style]] : [];
  }));
}

/** Files of earlier versions name it only where the owner hasn't described the face. */
function faceStyleOf({ id, customFacePrompt = "" }: BotRecord, { faceStyles }: LocalBackup): FaceCategory | undefined {
  return normalizeStudioCharacterId(faceStyles[id] ?? customFacePrompt);
}

function madeOf(bot: BotRecord | undefined): unknown {
  return JSON.parse(withoutPlaces(JSON.stringify(madeFields.map((name) => bot?.[name] ?? null))));
}
