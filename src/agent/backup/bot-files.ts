import { botRecordSchema, type BotRecord } from "#bots/manager/bot-records.ts";
import { isBotAssetUrl, shownImageUrl } from "#common/net/bot-files.ts";
import { finishBridgeAddress, readBridgeAddress } from "#platform/bridge-address.ts";
import { loadCachedBridgeTokens } from "#platform/bridge-tokens.ts";
import { getShellBridge } from "#platform/shell/shell-bridge.ts";

/** Pictures and recordings of bots by the addresses that stand in their records. */
export type BotFiles = Readonly<Record<string, string>>;

const fileAddress = /vyra-asset:\/\/[^"\\]+|\/api\/bridge\/media\?path=[^"\\&]*botvoice_[^"\\&]+/g;

export async function readBotFiles(bots: readonly BotRecord[]): Promise<BotFiles> {
  await loadCachedBridgeTokens();
  const files = await Promise.all([...addressesIn(JSON.stringify(bots))].map(async (address) => {
    const answer = await fetch(isBotAssetUrl(address) ? shownImageUrl(address) : finishBridgeAddress(address)).catch(() => null);
    return answer?.ok ? [[address, await asDataUrl(await answer.blob())] as const] : [];
  }));
  return Object.fromEntries(files.flat());
}

/** Gives the host the files that belong to a bot. Without one, they stand in the record itself. */
export async function withFiles(bot: BotRecord, files: BotFiles): Promise<BotRecord> {
  let text = JSON.stringify(bot);
  for (const address of addressesIn(text)) {
    const dataUrl = files[address];
    if (dataUrl?.startsWith("data:")) text = text.replaceAll(address, (await keepFile(bot, address, dataUrl)) ?? dataUrl);
  }
  return botRecordSchema.parse(JSON.parse(text));
}

/** Each computer has the recordings in a folder of its own. */
export function withoutPlaces(text: string): string {
  return text.replace(/\/api\/bridge\/media\?path=[^"\\&]*(?=botvoice_)/g, "");
}

/** Coding programs have a colon in their ids, which no folder may have. */
export function folderOf(botId: string): string {
  return botId.replace(":", "_");
}

async function keepFile({ id, name }: BotRecord, address: string, dataUrl: string): Promise<string | undefined> {
  const shell = getShellBridge();
  const path = readBridgeAddress(address)?.searchParams.get("path") ?? address;
  const fileName = path.split(/[\\/]/).at(-1) ?? "";
  // The host adds what tells the content, and so the same picture gets the same address.
  const slotKey = fileName.replace(/(?:-[\da-f]{16})?\.\w+$/, "") || "picture";
  if (isBotAssetUrl(address)) {
    const answer = await shell?.botAssetSaveDataUrl?.({ botId: folderOf(id), slotKey, dataUrl });
    return answer?.ok ? answer.url : undefined;
  }
  const answer = await shell?.importOrCloneBotVoice?.({
    botId: id, botName: name, fileName, dataUrl, emotionTag: slotKey.replace("botvoice_", ""), cloneWithElevenLabs: false, elevenlabsKey: "",
  });
  return answer?.ok ? answer.mediaUrl : undefined;
}

function addressesIn(text: string): Set<string> {
  return new Set(text.match(fileAddress));
}

function asDataUrl(file: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(String(reader.result));
    reader.onerror = () => reject(reader.error ?? new Error("A bot's file can't be read."));
    reader.readAsDataURL(file);
  });
}
