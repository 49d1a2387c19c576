import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const inputSchema = z.object({
  /** The window that must be in front; else nothing is typed. */
  windowTitle: z.string().min(1),
  keys: z.array(z.string()),
  /** Typed after the keys, and sent with Enter. */
  whisperText: z.string().optional(),
});

export interface GamePicture {
  dataUrl: string;
  sourceName: string;
  /** Missing where the picture shows no such bar. */
  estimatedBossHpPercent?: number;
  hazardDetected: boolean;
  hazardType?: string;
  safeDodgeDirection?: string;
}

/** A game that the owner plays on this machine. */
export interface GameOperations {
  gameCaptureScreen(request: { preferredWindowTitle: string }): Promise<Outcome<GamePicture>>;
  /** Refuses when another window is in front. */
  gameSendInput(input: z.infer<typeof inputSchema>): Promise<Outcome>;
  /** While true, no key is sent, whoever asks. */
  gameEmergencyStop(isStopped: boolean): Promise<void>;
  /** Without an address it looks for one in the local network. */
  ps5CheckRunningTitle(address?: string): Promise<Outcome<{ ps5Ip: string; runningTitleName: string }>>;
}

export const gameArguments: ArgumentSchemas<GameOperations> = {
  gameCaptureScreen: z.tuple([z.object({ preferredWindowTitle: z.string() })]),
  gameSendInput: z.tuple([inputSchema]),
  gameEmergencyStop: z.tuple([z.boolean()]),
  ps5CheckRunningTitle: z.tuple([z.string().optional()]),
};
