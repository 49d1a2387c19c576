import { escapeOutsideText } from "#conversation/limits/untrusted-data.ts";
import { getRunningTurn } from "../turn-slot.ts";
import { recalledFiles } from "./recalled-memory.ts";

const mostFiles = 8;
/** In messages. */
const longestTalk = 20;

/** "Put this logo on my page" takes the file itself, and the model only sees a picture. */
export function givenFilesBlock(): string {
  const { sessionId = "", history = [] } = getRunningTurn() ?? {};
  const given = [...recalledFiles.get(sessionId), ...history.slice(-longestTalk)].filter(({ role }) => role === "user");
  const paths = given.flatMap(({ attachments = [] }) => attachments).flatMap(({ filePath }) => filePath ?? []);
  const shown = [...new Set(paths)].slice(-mostFiles);
  return shown.length > 0 ? escapeOutsideText(`[📎 HERE LIE THE FILES THAT THE OWNER HAS ATTACHED; a command can copy one into the project: ${shown.map((path) => `"${path}"`).join(", ")}]`) : "";
}
