/*
 * Makes a backup of bots, settings, bots' data and pictures, and brings one back in three steps.
 * The text is first read and checked, then compared with what is here, and at last the chosen half
 * of the comparison is written. Comparing writes nothing, so a caller can show both halves before
 * it replaces anything. Bots' data stand in the file under the places of the cloud and are turned
 * into those of this computer when read.
 */
import { z } from "zod";
import { noBotDbChanges, type BotDbChanges } from "#common/bots/bot-database.ts";
import { botIdPattern, shownImageUrl } from "#common/net/bot-files.ts";
import { entriesOf } from "#common/stored/entries.ts";
import { isSame } from "#common/stored/merge-copies.ts";
import { parseJson } from "#common/text/parse-json.ts";
import { findSession } from "#conversation/session/chat-store.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";
import { compareSettings, settingsForFile, withSavedSettings } from "#settings/saved-settings.ts";
import { loadSettings, updateSettings } from "#settings/settings-store.ts";
import { officialBots } from "../catalogue/official-bot-catalogue.ts";
import { asHere, asInCloud } from "../database/cloud-places.ts";
import { fileCopyOf, withWhatStayed } from "../database/bot-db-snapshot.ts";
import { BotRecordsStore } from "../database/bot-records-store.ts";
import { openBotDatabase } from "../database/open-bot-database.ts";
import { botManager } from "../manager/bot-manager.ts";
import { botRecordSchema, type BotRecord } from "../manager/bot-records.ts";

const fields = z.record(z.string(), z.unknown());
/**
 * A file without a date or settings is refused as a whole. Records and pictures fall back to empty
 * ones, so a file that lacks them can still be read.
 */
const localBackupSchema = z.object({
  exportedAt: z.string(),
  bots: entriesOf(botRecordSchema),
  settings: fields,
  /** What bots keep. Files of earlier versions have none. */
  records: z.object({ uiStates: fields, collections: fields, localOnlyPrivacyByKey: fields }).catch({ uiStates: {}, collections: {}, localOnlyPrivacyByKey: {} }),
  /** The pictures of bots, by their addresses. */
  pictures: z.record(z.string(), z.string()).catch({}),
});
export type LocalBackup = z.infer<typeof localBackupSchema>;

type BotData = Omit<BotDbChanges, "lastCloudSyncByWorkspace">;

/** What a file would change here. */
export interface ComparedBackup {
  /** It isn't here yet, or only as it came with the studio. */
  missing: BackupParts;
  /** It stands here as well, in another state. */
  other: BackupParts;
}

/**
 * Both halves of a comparison have this shape, so that each can be brought back by itself.
 */
interface BackupParts {
  bots: readonly BotRecord[];
  data: BotData;
  settings: Readonly<Record<string, unknown>>;
}

/**
 * Searched for in JSON text, where a quote ends the string and a backslash begins an escape; the
 * match stops before either.
 */
const pictureAddress = /vyra-asset:\/\/[^"\\]+/g;
/** What the owner, or a bot itself, makes of one. All else says how it is used. */
const madeFields = [
  "name", "systemPrompt", "shortDescription", "customFeatures", "trustedUrls", "criticRules", "routine", "stateMarkdown",
  "facePresetId", "customAvatarUrl", "customFrames", "voiceProfile", "voiceIdOverride",
] as const;

/** Everything for a new computer but secrets, chats and projects. */
export async function makeLocalBackup(): Promise<LocalBackup> {
  // Read once, before anything is awaited, so that the pictures belong to the same list of bots as
  // the file.
  const { bots } = botManager.getState();
  return {
    exportedAt: new Date().toISOString(),
    bots: [...bots],
    settings: settingsForFile(loadSettings()),
    records: asInCloud(fileCopyOf(await openBotDatabase())),
    pictures: await readPictures(JSON.stringify(bots)),
  };
}

/** Null for any other file. */
export function readLocalBackup(text: string): LocalBackup | null {
  const { data } = localBackupSchema.safeParse(parseJson(text));
  // The id later names the folder for the bot's pictures, so a bot whose id can't be one is
  // dropped, and the others stay.
  return data ? { ...data, bots: data.bots.filter(({ id }) => botIdPattern.test(folderOf(id))) } : null;
}

/**
 * Only what differs is listed: a bot whose made fields are equal here is in neither half, even if
 * its other fields differ.
 */
export async function compareBackup({ bots, records, settings }: LocalBackup): Promise<ComparedBackup> {
  const database = await openBotDatabase();
  const here = new Map(botManager.getState().bots.map((bot) => [bot.id, bot]));
  const delivered = new Map(officialBots().map((bot) => [bot.id, bot]));
  // An official bot counts as new while it still has the made fields it was delivered with. Once
  // the owner renames it, bringing back the saved one would replace his work, so it goes to the
  // other half.
  const isNew = ({ id }: BotRecord) => {
    const [bot, official] = [here.get(id), delivered.get(id)];
    return !bot || (official !== undefined && isSame(madeOf(bot), madeOf(official)));
  };
  // For a bot that isn't here, the right side is a list of nulls, which a bot with a name never
  // equals.
  const changed = bots.filter((bot) => !isSame(madeOf(bot), madeOf(here.get(bot.id))));

  const data = compareData(readData(records), database.store);
  const { free, chosen } = compareSettings(settings, loadSettings());
  return {
    missing: { bots: changed.filter(isNew), data: data.missing, settings: free },
    other: { bots: changed.filter((bot) => !isNew(bot)), data: data.other, settings: chosen },
  };
}

/** Puts it in the place of what is here. */
export async function bringBack({ bots, data, settings }: BackupParts, { pictures }: LocalBackup): Promise<void> {
  // Pictures go first, since the records must already hold the addresses under which the host has
  // saved them.
  await botManager.bringBackBots(await withPictures(bots.map(asNewHere), pictures));
  const database = await openBotDatabase();
  database.bringBack(data);
  // The database is waited for before the settings are written. Both outcomes are gathered before
  // one is thrown, so a failed save of the records doesn't keep the settings from being tried.
  const outcomes = [await database.whenSaved(), await updateSettings((current) => withSavedSettings(current, settings))];
  for (const outcome of outcomes) if (!outcome.ok) throw new Error(outcome.error);
}

/**
 * States and records together: two states and five records make 7. Privacy marks aren't counted.
 */
export function countRecords({ data: { uiStates, collections } }: BackupParts): number {
  return Object.keys(uiStates).length + Object.keys(collections).length;
}

/** Its chat may not be on this computer, and what it wanted to say was said there. */
function asNewHere(bot: BotRecord): BotRecord {
  // An id alone isn't enough: without its session here, the bot would point to a chat that can't
  // be opened.
  const hasChat = bot.conversationId !== undefined && findSession(bot.conversationId) !== undefined;
  return { ...bot, conversationId: hasChat ? bot.conversationId : undefined, hasUnreadAlert: false, alertReason: undefined, pendingSpokenAlert: undefined };
}

/** What this version can read of it, in the projects of this computer. */
function readData(records: LocalBackup["records"]): BotData {
  // A store of its own does the reading, apart from the open database, so that comparing a file
  // changes nothing.
  return new BotRecordsStore(() => {}).mergeLoadedStore(asHere(records));
}

function compareData(saved: BotData, here: BotData & Parameters<typeof withWhatStayed>[1]): { missing: BotData; other: BotData } {
  const { uiStates, collections } = withWhatStayed(saved, here);
  const [missing, other] = [noBotDbChanges(), noBotDbChanges()];
  // Privacy marks aren't compared; all of them go with the missing half.
  missing.localOnlyPrivacyByKey = saved.localOnlyPrivacyByKey;
  // Only the state itself is compared. An entry that differs merely in what stands around it is in
  // neither half.
  for (const [key, entry] of Object.entries(uiStates)) {
    const known = here.uiStates[key];
    if (!known) missing.uiStates[key] = entry;
    else if (!isSame(known.state, entry.state)) other.uiStates[key] = entry;
  }
  // A record that was deleted here is still known, so it goes to the other half: bringing it back
  // would undo the deletion.
  for (const [key, entry] of Object.entries(collections)) {
    const known = here.collections[key];
    if (!known) missing.collections[key] = entry;
    else if (known.deleted || !isSame(known.record, entry.record)) other.collections[key] = entry;
  }
  return { missing, other };
}

async function readPictures(bots: string): Promise<Record<string, string>> {
  // A picture that several bots share is fetched once. Without a match the set is built from null
  // and is empty.
  const addresses = [...new Set(bots.match(pictureAddress))];
  // A picture that can't be fetched gives an empty list, which flat() removes: of three addresses
  // with one failure, two pairs remain. The backup is then made without it.
  const pictures = await Promise.all(addresses.map(async (address) => {
    const answer = await fetch(shownImageUrl(address)).catch(() => null);
    return answer?.ok ? [[address, await asDataUrl(await answer.blob())] as const] : [];
  }));
  return Object.fromEntries(pictures.flat());
}

function asDataUrl(picture: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error("The picture can't be read."));
    reader.readAsDataURL(picture);
  });
}

/** The host keeps the pictures under the same addresses. Without one, they stand in the record itself. */
async function withPictures(bots: readonly BotRecord[], pictures: LocalBackup["pictures"]): Promise<BotRecord[]> {
  // Undefined without a host, in which case each picture is put into the record as a data URL.
  const save = getShellBridge()?.botAssetSaveDataUrl;
  return Promise.all(bots.map(async (bot) => {
    // Replacing in the text of the whole record reaches an address in whichever field it stands,
    // also in nested ones.
    let text = JSON.stringify(bot);
    for (const address of new Set(text.match(pictureAddress))) {
      const dataUrl = pictures[address];
      // Without a picture of this kind in the file, the address stays as it was.
      if (!dataUrl?.startsWith("data:image/")) continue;
      // The file's name without its ending and without 16 hex digits after a dash:
      // "face-0123456789abcdef.png" and "face.png" both give "face". A name without an ending
      // gives "picture".
      const slotKey = /([^/]+?)(?:-[\da-f]{16})?\.\w+$/.exec(address)?.[1] ?? "picture";
      const answer = await save?.({ botId: folderOf(bot.id), slotKey, dataUrl });
      text = text.replaceAll(address, answer?.ok ? answer.url : dataUrl);
    }
    // Checked again after the replacing. One record that fails rejects the whole call, before any
    // bot is brought back.
    return botRecordSchema.parse(JSON.parse(text));
  }));
}

/** Coding programs have a colon in their ids, which no folder may have. */
function folderOf(botId: string): string {
  // "a:b" becomes "a_b". Only the first colon is replaced.
  return botId.replace(":", "_");
}

/**
 * A list in the fixed order of the fields, with null for a missing one, so that a field left out
 * and one set to undefined count as equal.
 */
function madeOf(bot: BotRecord | undefined): unknown {
  return madeFields.map((name) => bot?.[name] ?? null);
}
