import { z } from "zod";
import type { ArgumentSchemas, Outcome } from "./operation-types.ts";

const playSchema = z.object({
  windowId: z.number(),
  /** Else only texts are typed. */
  mayPressKeys: z.boolean(),
});

const inputSchema = z.object({
  /** What fights and moves, and nothing that could close a window or leave it. */
  keys: z.array(z.string().regex(/^([a-z0-9 ]|\{(UP|DOWN|LEFT|RIGHT)\})$/)),
  /** Goes into the game's chat, which Enter opens, as soon as the game is in front. The owner has agreed to each text. */
  whisperText: z.string().max(300).regex(/^\P{Cc}*$/u).optional(),
});

export interface GameWindow {
  id: number;
  title: string;
}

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
  gameListWindows(): Promise<Outcome<{ windows: GameWindow[] }>>;
  /** The owner's word for one session: pictures of this window, and keys for it alone. It ends when the page goes silent. */
  gameStartPlay(play: z.infer<typeof playSchema>): Promise<Outcome>;
  gameCaptureScreen(): Promise<Outcome<GamePicture>>;
  /** No key is pressed before the game has come to the front. Once it has left it, the session takes no more keys. */
  gameSendInput(input: z.infer<typeof inputSchema>): Promise<Outcome<{ isPressed: boolean }>>;
  /** Ends the session, whoever began it. Only the owner begins another one. */
  gameEmergencyStop(): Promise<void>;
  /** Without an address it looks for one in the local network. */
  ps5CheckRunningTitle(address?: string): Promise<Outcome<{ ps5Ip: string; runningTitleName: string }>>;
}

export const gameArguments: ArgumentSchemas<GameOperations> = {
  gameListWindows: z.tuple([]),
  gameStartPlay: z.tuple([playSchema]),
  gameCaptureScreen: z.tuple([]),
  gameSendInput: z.tuple([inputSchema]),
  gameEmergencyStop: z.tuple([]),
  ps5CheckRunningTitle: z.tuple([z.ipv4().optional()]),
};
