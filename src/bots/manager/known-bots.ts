import { BotManagerCore } from "./bot-manager-core.ts";

/** This window's bots, and which of them is active. What can be done with them is the manager's, which comes later. */
export const knownBots = new BotManagerCore();
