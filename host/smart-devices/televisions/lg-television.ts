/*
 * Works an LG television over a WebSocket: open a session, register, send one order, close.
 * Registration has to come first and may make the television ask its owner; the key it then gives
 * is kept for the next time. Questions and answers share one socket and are matched by id, each
 * question waiting with its own listener and time limit. Button presses take a second socket,
 * whose address the first one supplies.
 */
import { WebSocket } from "ws";
import { z } from "zod";
import { parseJson } from "#common/text/parse-json.ts";
import { webAddress, type TelevisionCommand, type TelevisionOrder } from "./television.ts";

/** The key that a television has given the studio, so that it asks its owner only once. */
export interface TelevisionKeys {
  /**
   * Empty text stands for no key yet.
   */
  read(ip: string): Promise<string>;
  keep(ip: string, key: string): Promise<void>;
}

/**
 * A message without an id gets an empty one, which matches no question. One without a type doesn't
 * fit and is passed over.
 */
const answerSchema = z.object({ id: z.string().catch(""), type: z.string(), payload: z.looseObject({}).catch({}) });
type Answer = z.infer<typeof answerSchema>;

/**
 * For each attempt: a television that is silent on both ports takes up to 8 seconds.
 */
const connectMs = 4_000;
const answerMs = 6_000;
/** The owner has to find his remote control. */
const consentMs = 30_000;

const permissions = [
  "LAUNCH", "LAUNCH_WEBAPP", "CONTROL_AUDIO", "CONTROL_DISPLAY", "CONTROL_POWER", "CONTROL_INPUT_MEDIA_PLAYBACK", "CONTROL_INPUT_JOYSTICK",
  "CONTROL_MOUSE_AND_KEYBOARD", "CONTROL_INPUT_TEXT", "READ_NETWORK_STATE", "READ_POWER_STATE", "WRITE_NOTIFICATION_TOAST", "WRITE_NOTIFICATION_ALERT",
];

/**
 * The commands that are a single fixed request. Those missing here need a value from the order or
 * a button, and are handled in `workLgTelevision`; power_on has neither and ends in its error.
 */
const requests: Readonly<Partial<Record<TelevisionCommand, readonly [path: string, payload?: object]>>> = {
  power_off: ["system/turnOff"],
  volume_up: ["audio/volumeUp"],
  volume_down: ["audio/volumeDown"],
  mute: ["audio/setMute", { mute: true }],
  unmute: ["audio/setMute", { mute: false }],
  play: ["media.controls/play"],
  pause: ["media.controls/pause"],
  stop: ["media.controls/stop"],
};

/** Works a television of LG over its own connection, which speaks JSON. */
export async function workLgTelevision({ ip, command, url, text }: TelevisionOrder, keys: TelevisionKeys): Promise<void> {
  const session = await LgSession.open(ip);
  try {
    await session.register(keys);
    // The empty list leaves `path` undefined for commands without a fixed request, which leads on
    // to the branches below.
    const [path, payload] = requests[command] ?? [];
    if (path) await session.ask(path, payload);
    else if (command === "open") await session.ask("system.launcher/open", { target: webAddress(url) });
    else if (command === "say") await session.ask("system.notifications/createToast", { message: text.slice(0, 200) });
    else if (command === "home" || command === "back") await session.press(command.toUpperCase());
    else throw new Error("A television that is off can only be woken.");
  } finally {
    // Runs after a refusal or a timeout as well, so no connection is left open.
    session.close();
  }
}

class LgSession {
  readonly #ip: string;
  readonly #socket: WebSocket;
  /**
   * One for each question still waiting. Null tells them that the connection has ended.
   */
  readonly #listeners = new Set<(answer: Answer | null) => void>();
  #lastId = 0;

  static async open(ip: string): Promise<LgSession> {
    // Newer ones speak over an encrypted connection only, older ones have none.
    const socket = await connect(`wss://${ip}:3001`).catch(() => connect(`ws://${ip}:3000`)).catch(() => null);
    if (!socket) throw new Error("The television doesn't answer. It may be off, or have another address by now: “Look for televisions and hubs” in Settings, Devices, finds it again.");
    return new LgSession(ip, socket);
  }

  private constructor(ip: string, socket: WebSocket) {
    this.#ip = ip;
    this.#socket = socket;
    // Goes through a copy, because a listener takes itself out of the set while it is being
    // called.
    const tell = (answer: Answer | null) => [...this.#listeners].forEach((listener) => listener(answer));
    socket.on("message", (data) => {
      const answer = readAnswer(String(data));
      if (answer) tell(answer);
    });
    // Lets waiting questions fail at once instead of running into their time limit.
    socket.on("close", () => tell(null));
  }

  close(): void {
    this.#socket.close();
  }

  async register(keys: TelevisionKeys): Promise<void> {
    const known = await keys.read(this.#ip);
    // Without a known key the field is left out altogether, and the television asks its owner.
    const payload = { forcePairing: false, pairingType: "PROMPT", ...(known && { "client-key": known }), manifest: { manifestVersion: 1, permissions } };
    // While it asks, the television sends a "response" under the same id. That one is skipped, so
    // the wait goes on until the owner has decided or the time is up.
    const answer = await this.#send({ type: "register", payload }, ({ type }) => type !== "response", consentMs,
      "The television asks whether the studio may work it. Say yes there, then try again.");
    if (answer.type !== "registered") throw new Error("Somebody has said no on the television. Try again, and say yes there.");
    const key = answer.payload["client-key"];
    // Written only if the key is new, so the vault isn't touched at each order.
    if (typeof key === "string" && key && key !== known) await keys.keep(this.#ip, key);
  }

  /**
   * The first answer with the right id counts. A refusal can come as an error or as an ordinary
   * response with `returnValue` false, so both are checked.
   */
  async ask(path: string, payload: object = {}): Promise<Answer["payload"]> {
    const answer = await this.#send({ type: "request", uri: `ssap://${path}`, payload }, () => true, answerMs, "The television took the order, but doesn't answer.");
    if (answer.type === "error" || answer.payload["returnValue"] === false) throw new Error("The television can't do that at the moment.");
    return answer.payload;
  }

  /** Buttons of the remote control have a connection of their own. */
  async press(button: string): Promise<void> {
    const { socketPath } = await this.ask("com.webos.service.networkinput/getPointerInputSocket");
    const address = typeof socketPath === "string" ? URL.parse(socketPath) : null;
    // The address comes out of the television's answer, so it is used only if it is a WebSocket on
    // the very host that this session talks to.
    if (!address || address.hostname !== this.#ip || !/^wss?:$/.test(address.protocol)) throw new Error("The television has no remote control for others.");
    const socket = await connect(address.href).catch(() => null);
    if (!socket) throw new Error("The television has no remote control for others.");
    // Buttons get no answer. The wait is for the text to be handed over, before the socket closes.
    await new Promise<void>((resolve) => socket.send(`type:button\nname:${button}\n\n`, () => resolve()));
    socket.close();
  }

  /**
   * Ids count up within a session: studio_1 for the registration, studio_2 for the first request.
   * `isAnswer` can turn down a message that has the right id but isn't the final one.
   */
  #send(message: object, isAnswer: (answer: Answer) => boolean, patienceMs: number, lateText: string): Promise<Answer> {
    const id = `studio_${++this.#lastId}`;
    return new Promise((resolve, reject) => {
      // Stops the timer and removes the listener, whichever way the question ends. It names both
      // before they are declared, which works because it runs only later.
      const end = () => {
        clearTimeout(patience);
        this.#listeners.delete(listener);
      };
      const listener = (answer: Answer | null) => {
        // Null passes this check on purpose and leads to the rejection below.
        if (answer && (answer.id !== id || !isAnswer(answer))) return;
        end();
        if (answer) resolve(answer);
        else reject(new Error("The television has ended the connection."));
      };
      const patience = setTimeout(() => {
        end();
        reject(new Error(lateText));
      }, patienceMs);
      this.#listeners.add(listener);
      this.#socket.send(JSON.stringify({ ...message, id }));
    });
  }
}

/**
 * Resolves once the socket is open and rejects if it fails before. The empty error listener stays
 * for the socket's whole life, as Node throws an "error" event that nobody listens to.
 */
async function connect(address: string): Promise<WebSocket> {
  // Televisions sign for themselves.
  const socket = new WebSocket(address, { handshakeTimeout: connectMs, rejectUnauthorized: false });
  // It closes then.
  socket.on("error", () => {});
  return new Promise((resolve, reject) => socket.once("open", () => resolve(socket)).once("error", reject));
}

function readAnswer(text: string): Answer | null {
  return answerSchema.safeParse(parseJson(text)).data ?? null;
}
