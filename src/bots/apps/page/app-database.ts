import type { BotDbChangeEvent } from "../../database/bot-db-messages.ts";

type Fields = Record<string, unknown>;

/** What an app begins with. */
export interface AppData {
  workspaceId: string;
  botId: string;
  /** What the app remembers of itself. */
  state: Fields;
  collections: Record<string, Fields[]>;
  sharedCollections: Record<string, Fields[]>;
}

interface RecordOptions {
  /** In a collection that all bots of the workspace have in common. */
  shared?: boolean;
}

interface ListOptions extends RecordOptions {
  search?: string;
  filter?: Fields;
}

/**
 * Runs in an app's page, before any script of its own: gives it `daraVorDb` and `sendToBot`, and a `localStorage` that
 * the studio keeps, as the page has none.
 */
export function openAppDatabase({ workspaceId, botId, state, ...given }: AppData): void {
  /** Without what every object has: a page may call its list "constructor". */
  const named = <Value>(entries = {}): Record<string, Value> => Object.assign(Object.create(null), entries) as Record<string, Value>;
  const collections = named<Fields[]>(given.collections);
  const sharedCollections = named<Fields[]>(given.sharedCollections);
  const requests: unknown[] = [];
  /** What a page asks in one go leaves in one message: it may bring in thousands of records. */
  const ask = (request: Fields) => {
    const isFirst = requests.push(JSON.parse(JSON.stringify({ workspaceId, botId, ...request }))) === 1;
    if (isFirst) queueMicrotask(() => parent.postMessage(requests.splice(0), "*"));
  };
  const listeners = new Set<(change: unknown) => void>();
  const recordsIn = (name: string, isShared = false): Fields[] => ((isShared ? sharedCollections : collections)[nameOf(name)] ??= []);

  const database = {
    workspaceId,
    botId,
    getState: () => ({ ...state }),
    setState(patch: Fields): void {
      keepState(patch);
      noteOwn({ type: "DARAVOR_WORKSPACE_STATE_PATCH", patch: { ...state } });
    },
    listRecords(collectionName: string, { shared, search = "", filter = {} }: ListOptions = {}): Fields[] {
      const words = search.trim().toLowerCase();
      // A size such as 24" stands in JSON as 24\".
      const holdsWords = (json: string) => json.includes(words) || json.includes(JSON.stringify(words).slice(1, -1));
      // A choice of "All" is an empty text, which asks for nothing.
      const wanted = Object.entries(filter).filter(([, value]) => value !== undefined && value !== null && value !== "");
      return recordsIn(collectionName, shared)
        .filter((record) => wanted.every(([name, value]) => record[name] === value) && holdsWords(JSON.stringify(record).toLowerCase()))
        .map((record) => ({ ...record }));
    },
    upsertRecord(collectionName: string, written: Fields, { shared = false }: RecordOptions = {}): Fields {
      // What a page can't read as a number doesn't take the place of one.
      const record = Object.fromEntries(Object.entries(written).filter(([, value]) => !Number.isNaN(value)));
      // The empty field of a form names no record.
      const id = String(record["id"] ?? "") || `${nameOf(collectionName)}_${Date.now()}_${Math.random().toString(36).slice(2, 7)}`;
      const before = JSON.stringify(recordsIn(collectionName, shared).find((other) => other["id"] === id));
      const merged = keepRecord(collectionName, { ...record, id }, shared);
      // Another window may have changed other fields of it.
      ask({ type: "DARAVOR_DB_UPSERT_RECORD", collectionName: nameOf(collectionName), record: { ...record, id }, shared });
      // A page that keeps a sum each time it is drawn would be drawn for ever.
      if (JSON.stringify(merged) !== before) noteOwn({ type: "DARAVOR_DB_RECORD_UPDATED", collectionName: nameOf(collectionName), record: { ...merged } });
      return { ...merged };
    },
    deleteRecord(collectionName: string, recordId: unknown, { shared = false }: RecordOptions = {}): void {
      dropRecord(collectionName, String(recordId), shared);
      ask({ type: "DARAVOR_DB_DELETE_RECORD", collectionName: nameOf(collectionName), recordId: String(recordId), shared });
      noteOwn({ type: "DARAVOR_DB_RECORD_DELETED", collectionName: nameOf(collectionName), recordId: String(recordId) });
    },
    /** Tells of each change, whoever makes it. Gives back what ends that. */
    onChange(listener: (change: unknown) => void): () => void {
      listeners.add(listener);
      return () => listeners.delete(listener);
    },
  };

  /** Of each list the latest change that the page's listeners haven't heard of: one may bring in thousands of records. */
  const untold = new Map<string, Fields>();
  const leaveUntold = (change: Fields) => void untold.set(String(change["collectionName"] ?? ""), change);
  let isTelling = false;
  let stopFollowing = () => {};
  let isWriting = false;
  let isPressing = false;
  let isOutdated = false;
  const tellSoon = () => setTimeout(() => {
    // A page that is drawn anew loses the letter or the click that its owner is at.
    if (isWriting || isPressing) return;
    const changes = [...untold.values()];
    untold.clear();
    for (const change of changes) tell(change);
  });
  addEventListener("input", () => void (isWriting = true), true);
  addEventListener("pointerdown", () => void (isPressing = true), true);
  for (const name of ["change", "focusout", "keydown", "pointerup", "pointercancel"]) {
    addEventListener(name, (event) => {
      if (name === "keydown" && (event as KeyboardEvent).key !== "Enter") return;
      if (name.startsWith("pointer")) isPressing = false;
      else isWriting = false;
      if (untold.size > 0) tellSoon();
    }, true);
  }

  const stored = named<string>();
  const readStored = () => {
    for (const name of Object.keys(stored)) delete stored[name];
    Object.assign(stored, state["localStorage"]);
  };
  readStored();
  const give = (name: string, value: unknown) => Object.defineProperty(globalThis, name, { value, configurable: true });
  give("localStorage", storageOver(stored, () => keepState({ localStorage: { ...stored } })));
  give("sessionStorage", storageOver(named(), () => {}));
  give("daraVorDb", database);
  give("sendToBot", (prompt: unknown) => ask({ type: "daravor_workspace_prompt", prompt: String(prompt) }));

  addEventListener("message", ({ source, data }: MessageEvent<BotDbChangeEvent>) => {
    if (source !== parent) return;
    if (data.type === "DARAVOR_WORKSPACE_STATE_PATCH") {
      Object.assign(state, data.patch);
      readStored();
    } else if (data.type === "DARAVOR_DB_RECORD_UPDATED") keepRecord(data.collectionName, data.record, data.botId !== botId);
    else if (data.type === "DARAVOR_DB_RECORD_DELETED") dropRecord(data.collectionName, data.recordId, data.botId !== botId);
    else return;
    if (listeners.size === 0) startAnew();
    else if (isWriting || isPressing) leaveUntold({ ...data });
    else tell(data, true);
  });

  function keepState(patch: Fields): void {
    Object.assign(state, patch);
    ask({ type: "DARAVOR_DB_SET_STATE", patch });
  }

  /** What a listener changes itself, as a sum, would be told for ever. */
  function noteOwn(change: Fields): void {
    if (isTelling) return;
    leaveUntold({ workspaceId, botId, ...change });
    tellSoon();
  }

  function tell(change: unknown, isOthers = false): void {
    stopFollowing();
    const field = document.activeElement;
    const places = placesOf(field);
    isTelling = true;
    try {
      for (const listener of listeners) listener(change);
    } finally {
      isTelling = false;
    }
    if (field && field !== document.body) keepFocusAt(field, places, isOthers);
  }

  /** Tells the fields of a list apart, wherever its lines stand by now. */
  function signOf(field: Element): string {
    const line = field.closest("tr, li");
    const marks = ["id", "name", "aria-label"].map((name) => field.getAttribute(name));
    return JSON.stringify([...marks, line?.textContent, line && [...line.querySelectorAll(field.localName)].indexOf(field)]);
  }

  /** Where an element stands, from the top of the page down. */
  function placesOf(element: Element | null): number[] {
    const places: number[] = [];
    for (let each = element; each?.parentElement; each = each.parentElement) places.unshift([...each.parentElement.children].indexOf(each));
    return places;
  }

  /** Its owner has gone on to the next field of a table that is drawn anew, by many pages only once they have waited for its records. */
  function keepFocusAt(field: Element, places: readonly number[], isOthers: boolean): void {
    const goOn = () => {
      if (field.isConnected || document.activeElement !== document.body) return;
      const now = (isOthers
        // They may have put a line above his: he would go on in the wrong one.
        ? [...document.querySelectorAll(field.localName)].find((other) => signOf(other) === signOf(field))
        : places.reduce<Element | undefined>((element, place) => element?.children[place], document.documentElement)) as HTMLInputElement | undefined;
      if (now?.localName !== field.localName) return;
      now.focus();
      if (now.localName === "input") now.select();
    };
    const follow = ({ target }: Event) => {
      field = target as Element;
      places = placesOf(field);
    };
    const drawing = new MutationObserver(goOn);
    addEventListener("focusin", follow, true);
    goOn();
    drawing.observe(document, { childList: true, subtree: true });
    stopFollowing = () => {
      drawing.disconnect();
      removeEventListener("focusin", follow, true);
    };
    setTimeout(stopFollowing, 1000);
  }

  /** A page that doesn't follow changes has to be drawn again, but not under the owner's hands, nor with a form that he has half filled in. */
  function startAnew(): void {
    if (!isOutdated) addEventListener("blur", startOnceLeft);
    isOutdated = true;
    if (!document.hasFocus()) startOnceLeft();
  }

  function startOnceLeft(): void {
    const kept = JSON.stringify([state, collections, sharedCollections]);
    const isDraft = ({ value, defaultValue }: HTMLInputElement) => value.trim() !== "" && value !== defaultValue && !kept.includes(JSON.stringify(value).slice(1, -1));
    if (![...document.querySelectorAll<HTMLInputElement>("input, textarea")].some(isDraft)) ask({ type: "daravor_app_outdated" });
  }

  function nameOf(collectionName: string): string {
    const name = String(collectionName || "items");
    return name.replace(/[a-z]/i.test(name) ? /[^\w-]/g : /[^\p{L}\p{M}\p{N}_-]/gu, "_").slice(0, 64);
  }

  function keepRecord(collectionName: string, record: Fields, isShared: boolean): Fields {
    const records = recordsIn(collectionName, isShared);
    const place = records.findIndex(({ id }) => id === record["id"]);
    const merged = { ...records[place], ...record };
    records.splice(place < 0 ? records.length : place, 1, merged);
    return merged;
  }

  function dropRecord(collectionName: string, recordId: string, isShared: boolean): void {
    const records = recordsIn(collectionName, isShared);
    const place = records.findIndex(({ id }) => id === recordId);
    if (place >= 0) records.splice(place, 1);
  }

  function storageOver(items: Record<string, string>, keep: () => void): object {
    const methods: Record<string, unknown> = {
      getItem: (name: unknown) => items[String(name)] ?? null,
      setItem(name: unknown, value: unknown) {
        items[String(name)] = String(value);
        keep();
      },
      removeItem(name: unknown) {
        delete items[String(name)];
        keep();
      },
      clear() {
        for (const name of Object.keys(items)) delete items[name];
        keep();
      },
      key: (place: number) => Object.keys(items)[place] ?? null,
    };
    return new Proxy(items, {
      get: (_items, name) => (name === "length" ? Object.keys(items).length : (methods[String(name)] ?? items[String(name)])),
      set(_items, name, value) {
        items[String(name)] = String(value);
        keep();
        return true;
      },
      deleteProperty(_items, name) {
        delete items[String(name)];
        keep();
        return true;
      },
    });
  }
}
