import { z } from "zod";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";

/** By port, the folders whose apps were shown there: once their servers have ended, nothing else tells whose page it was. */
const folders = storedRecord<Readonly<Record<string, string>>>({ key: "daravor_app_folders_v1", schema: entriesByName(z.string()), initial: {} });

export function noteFolderOfApp(url: string, folder: string): void {
  const port = portOf(url);
  if (port && folders.getState()[port] !== folder) folders.update((known) => ({ ...known, [port]: folder }));
}

/** "" for a page that was never shown from a project. */
export function folderOfApp(url: string): string {
  return folders.getState()[portOf(url)] ?? "";
}

function portOf(url: string): string {
  return isLocalDevUrl(url) ? (URL.parse(url)?.port ?? "") : "";
}
