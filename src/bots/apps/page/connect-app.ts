/** What an app tells of itself when it is asked. */
export interface AppReading {
  text: string;
  /** What its scripts have failed with. */
  errors: string[];
}

/** What comes through the port of an app. The page itself never gets hold of it. */
export type AppSignal =
  /** Its owner has clicked somewhere in the app, or pressed Enter or the space bar. */
  | "clicked" | "entered"
  /** It shows him a dialog, and can't answer before he does. */
  | "asking"
  /** It would go on asking, whatever he answers. */
  | "insisting"
  | "here"
  /** Its owner has pasted or dropped this there. */
  | { pasted: string }
  | AppReading;

/**
 * Runs in an app's page, before any script of its own: tells the studio when its owner presses something there, which no
 * script can pretend, and what the page says.
 */
export function connectApp(): void {
  const page = globalThis as unknown as Record<string, unknown>;
  const port = page["studioPort"] as MessagePort;
  delete page["studioPort"];
  // Where the browser knows no better way to keep it from calling out.
  for (const name of ["RTCPeerConnection", "webkitRTCPeerConnection", "WebTransport"]) delete page[name];

  // All of this is taken now, as the page's scripts may put something else in its place.
  const tell = port.postMessage.bind(port) as (signal: AppSignal) => void;
  const { apply } = Reflect;
  const readKey = Object.getOwnPropertyDescriptor(KeyboardEvent.prototype, "key")?.get as () => string;
  // A page's own getter would see the event, and the port in it.
  const readData = Object.getOwnPropertyDescriptor(MessageEvent.prototype, "data")?.get as () => string;
  const mostQuestions = 10;
  /** Since its owner has pressed something. */
  let questions = 0;
  let isClicked = false;
  addEventListener("pointerdown", (event) => {
    if (!event.isTrusted) return;
    questions = 0;
    // The frame gets the focus only after this event.
    isClicked = true;
    setTimeout(() => void (isClicked = false), 1000);
    tell("clicked");
  }, true);
  addEventListener("keydown", (event) => {
    if (!event.isTrusted) return;
    questions = 0;
    const key = apply(readKey, event, []) as string;
    if (key === "Enter" || key === " ") tell("entered");
  }, true);

  const readAdded = DataTransfer.prototype.getData;
  const notePaste = (event: Event, added: DataTransfer | null) => {
    if (event.isTrusted && added) tell({ pasted: apply(readAdded, added, ["text/plain"]) as string });
  };
  addEventListener("paste", (event) => notePaste(event, event.clipboardData), true);
  addEventListener("drop", (event) => notePaste(event, event.dataTransfer), true);

  // Many pages want a field ready as they open. While their owner writes elsewhere, it would take the keys that he types there.
  const isOwnerHere = () => isClicked || document.hasFocus();
  const fields = [HTMLInputElement, HTMLTextAreaElement].map(({ prototype }) => [prototype, "select"] as const);
  for (const [owner, name] of [[HTMLElement.prototype, "focus"], [SVGElement.prototype, "focus"], [page, "focus"], ...fields] as [Record<string, unknown>, string][]) {
    const take = owner[name] as () => void;
    owner[name] = function (this: unknown, ...given: unknown[]) {
      if (isOwnerHere()) apply(take, this, given);
    };
  }
  const { showModal } = HTMLDialogElement.prototype;
  HTMLDialogElement.prototype.showModal = function () {
    const { inert } = this;
    this.inert ||= !isOwnerHere();
    try {
      apply(showModal, this, []);
    } finally {
      this.inert = inert;
    }
  };

  // They would lead nowhere, and the page would be gone with what stands in its fields.
  addEventListener("click", (event) => {
    const address = (event.target as Element).closest("a[href]")?.getAttribute("href") ?? "#";
    if (!/^(?:#|javascript:)/i.test(address)) event.preventDefault();
  });
  addEventListener("submit", (event) => {
    const method = event.submitter?.getAttribute("formmethod") ?? (event.target as Element).getAttribute("method");
    if (method !== "dialog") event.preventDefault();
  });

  for (const name of ["alert", "confirm", "prompt", "print"]) {
    const ask = page[name] as (...given: unknown[]) => unknown;
    page[name] = (...given: unknown[]) => {
      questions += 1;
      // Each holds up the whole studio.
      if (questions === mostQuestions + 1) tell("insisting");
      if (questions > mostQuestions) return null;
      tell("asking");
      const answer = ask(...given);
      tell("here");
      return answer;
    };
  }

  const errors: string[] = [];
  const noteError = (error: unknown) => {
    if (errors.length < 10) errors.push(String(error).slice(0, 300));
  };
  addEventListener("error", ({ message, lineno }) => noteError(`${message} (line ${lineno})`));
  addEventListener("unhandledrejection", ({ reason }) => noteError(reason));
  const tellReading = () => tell({ text: readText(), errors });
  port.onmessage = (event) => {
    if (apply(readData, event, []) !== "read") tell("here");
    else if (document.readyState === "complete") tellReading();
    // By then its scripts have run, or failed.
    else addEventListener("load", () => setTimeout(tellReading), { once: true });
  };

  /** With what stands in its fields. */
  function readText(): string {
    const fields = document.querySelectorAll<HTMLInputElement>("input:not([type=password], [type=hidden]), textarea, select");
    const values = [...fields].map((field) => {
      const isTicked = field.type === "checkbox" || field.type === "radio";
      const value = document.createElement("span");
      value.textContent = `[${isTicked ? (field.checked ? "x" : " ") : field.value}]`;
      field.after(value);
      return value;
    });
    const text = document.body.innerText;
    for (const value of values) value.remove();
    return text;
  }
}
