import { z } from "zod";
import { isLocalDevUrl } from "#common/net/local-server.ts";
import { entriesByName } from "#common/stored/entries.ts";
import { storedRecord } from "#platform/storage/stored-record.ts";
import { projectOnScreen } from "#projects/chats/project-on-screen.ts";

/**
 * The folder whose app was shown last at a port, by port, and all that were ever shown there, by port and folder. Once their servers have ended,
 * nothing else tells whose page it was.
 */
const folders = storedRecord<Readonly<Record<string, string>>>({ key: "daravor_app_folders_v1", schema: entriesByName(z.string()), initial: {} });

export function noteFolderOfApp(url: string, folder: string): void {
  const port = portOf(url);
  const known = folders.getState();
  if (port && (known[port] !== folder || !known[`${port} ${folder}`])) folders.update((all) => ({ ...all, [port]: folder, [`${port} ${folder}`]: folder }));
}

/** Two projects may have the same port, one after the other: then the one on screen is meant. "" for a page that was never shown from a project. */
export function folderOfApp(url: string): string {
  const port = portOf(url);
  const known = folders.getState();
  return known[`${port} ${projectOnScreen()?.path}`] ?? known[port] ?? "";
}

/** The folder whose app has come to its port after that of the project on screen; "" for none. */
export function laterFolderAt(url: string): string {
  const last = folders.getState()[portOf(url)] ?? "";
  return last === folderOfApp(url) ? "" : last;
}

function portOf(url: string): string {
  return isLocalDevUrl(url) ? (URL.parse(url)?.port ?? "") : "";
}
