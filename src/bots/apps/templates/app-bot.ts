import type { BotRecord } from "../../manager/bot-records.ts";

/** What an app says of its bot. */
export interface AppBot extends Pick<BotRecord, "id" | "name" | "icon" | "badge" | "category" | "shortDescription" | "customFeatures"> {
  /** The ids of programs on this computer's desktop that take scripts. */
  desktopPrograms?: readonly string[];
}
