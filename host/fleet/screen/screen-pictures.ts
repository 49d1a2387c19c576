import { hasScreen } from "../../has-screen.ts";
import { ModelProcess } from "../../speech/model-process.ts";

const pageWidth = 1280;
const idleMs = 60_000;

interface PicturedPage {
  /** Null when the page gives none. */
  takeSmallPicture(maxWidth: number): Promise<Buffer | null>;
}

interface ScreenOptions {
  /** The built program. It runs beside the host, for a missing screen may end it. */
  program: string;
  /** What the agent works in. */
  findPage: () => PicturedPage | undefined;
  hasDisplay?: boolean;
}

/** What this computer shows, for the owner who works on it from afar. */
export class ScreenPictures {
  readonly #process: ModelProcess<null, Uint8Array>;
  readonly #options: ScreenOptions;

  constructor(options: ScreenOptions) {
    this.#options = options;
    this.#process = new ModelProcess({ program: options.program, purpose: "pictures of the screen", idleMs });
  }

  /** As a data URL. Where the computer has no screen, the page that the agent works in. */
  async take(): Promise<string> {
    const { findPage, hasDisplay = hasScreen() } = this.#options;
    const picture = (hasDisplay && (await this.#process.ask(null).catch(() => null))) || (await findPage()?.takeSmallPicture(pageWidth));
    if (!picture) throw new Error("This computer has no screen, and no page is open.");
    return `data:image/jpeg;base64,${Buffer.from(picture).toString("base64")}`;
  }

  close(): void {
    this.#process.close();
  }
}
