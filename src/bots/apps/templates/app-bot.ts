import type { BotRecord } from "../../manager/bot-records.ts";

/** What an app says of its bot. */
export type AppBot = Pick<BotRecord, "id" | "name" | "icon" | "badge" | "category" | "shortDescription" | "customFeatures">;
