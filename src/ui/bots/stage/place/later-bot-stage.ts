import { lazyPart } from "../../../kit/lazy-part.ts";

/** A stage loads after the screen that it stands in. */
export const LaterBotStage = lazyPart(() => import("../BotStage.tsx").then((module) => module.BotStage));
