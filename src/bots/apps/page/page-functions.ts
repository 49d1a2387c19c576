/** What the page has before it: mostly what `openAppDatabase` has put there. */
interface AppGlobals {
  typedAmount: (text: string) => number;
  sendToBot: (text: string) => void;
  daraVorDb: { listRecords: (collectionName: string) => Record<string, unknown>[]; onChange: (listener: () => void) => void };
}

/** Runs in an app's page: what the buttons and fields of its templates call. */
export function givePageFunctions(): void {
  // Taken once, so all three have to be on the global object before this runs.
  const { typedAmount, sendToBot, daraVorDb } = globalThis as unknown as AppGlobals;
  /** The studio's own, from before the page's texts are looked through. */
  const draw = Object.getOwnPropertyDescriptor(Element.prototype, "innerHTML")?.set as (html: string) => void;
  // The type is a convenience: lists and pictures are looked up with it, too. Null is normal, as
  // each template has only some of these elements.
  const byId = (id: string) => document.getElementById(id) as HTMLInputElement | null;
  /** Also "$2,450" and "approx. 680 mi."; NaN for several numbers. */
  const numberIn = (id: string) => (byId(id)?.value.trim() ? typedAmount(byId(id)?.value ?? "") : 0);
  /** In the money that the owner has written there. */
  const money = (amount: number) => `${amount < 0 ? "-" : ""}${/\p{Sc}/u.exec(byId("freightRate")?.value ?? "")?.[0] ?? "$"}${Math.abs(amount).toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;

  const askStudio = (request: object) => parent.postMessage(request, "*");
  // Gives nothing back. Answers such as a picture or a vehicle come later as messages, which the
  // listeners below put on the page.
  const runErrand = (errand: object) => askStudio({ type: "daravor_errand", errand });
  // Sets the text as text, so markup in a record or an answer is shown and not acted on.
  const add = <Name extends keyof HTMLElementTagNameMap>(place: Element, name: Name, text: string) => {
    const element = Object.assign(document.createElement(name), { textContent: text });
    place.append(element);
    return element;
  };

  Object.assign(globalThis, {
    dispatchNotes(primaryTask: string) {
      // A pad with nothing but blanks counts as empty, and the button's own task goes out instead.
      sendToBot(byId("quickNotesPad")?.value.trim() || primaryTask);
    },

    /** One of several papers on the page. */
    printOnly(part: Element) {
      // What is in a closed `details` wouldn't be printed.
      part.closest("details")?.setAttribute("open", "");
      // While something has this class, the print styles hide all that is neither in it nor around
      // it. Left on, it would also get into the next print.
      part.classList.add("printed");
      print();
      part.classList.remove("printed");
    },

    toggleZoneGrid() {
      const grid = byId("zoneGrid");
      // With no inline style yet, the first press sets "0", the second "0.85", which is also what
      // the style sheet starts with.
      if (grid) grid.style.opacity = grid.style.opacity === "0" ? "0.85" : "0";
    },

    drawArtwork() {
      const idea = byId("artworkIdea");
      const note = byId("artworkNote");
      if (!idea?.value.trim()) return idea?.focus();
      // Each picture costs.
      const working = "Drawing…";
      // The note itself tells that a picture is on its way. The answer overwrites it, even with an
      // empty text, and so allows the next one.
      if (note?.textContent === working) return;
      if (note) note.textContent = working;
      runErrand({ name: "draw a playmat", idea: idea.value.trim() });
    },

    openObsOverlayWindow: () => runErrand({ name: "open the overlay" }),
    pushCardPullToOverlay: () =>
      runErrand({ name: "show on the stream", cue: { type: "card_pull", name: byId("pulledCard")?.value ?? "", price: byId("pulledPrice")?.value ?? "" } }),
    triggerOverlayTier: (tier: number, buyer: string, amount: number) =>
      runErrand({ name: "show on the stream", cue: { type: "tier", tier, buyer, amount } }),

    decodeVinLive() {
      const result = byId("vinResult");
      if (result) result.textContent = "Looking it up…";
      runErrand({ name: "decode a vin", vin: byId("vin")?.value ?? "" });
    },

    noteSaleLot() {
      const fields = ["saleBuyer", "saleItem", "saleLot", "salePrice"].map(byId);
      const [buyer = "", item = "", lot = "", price = ""] = fields.map((field) => field?.value.trim() ?? "");
      // With a buyer but no item, the focus goes to index 1, the item; without a buyer, to index
      // 0. This rests on the order of the ids above.
      if (!buyer || !item) return fields[buyer ? 1 : 0]?.focus();
      for (const id of ["saleLot", "salePrice"]) {
        // The empty text matters as much as the other: without it, a corrected field would stay
        // invalid. An empty field counts as 0 and passes, but both fields have to be on the page.
        byId(id)?.setCustomValidity(Number.isNaN(numberIn(id)) ? "Enter one number." : "");
        if (!byId(id)?.reportValidity()) return;
      }
      runErrand({ name: "note a lot", buyer, item, lot, price, payment: byId("salePayment")?.value });
      // The same buyer often wins again.
      for (const field of fields.slice(1)) if (field) field.value = "";
      fields[1]?.focus();
    },
    changeSaleStack: (slip: string, change: string) => runErrand({ name: "change a buyer", slip, change }),
    removeTradeIn: (orderId: string) => runErrand({ name: "remove a trade-in", orderId }),

    pollNetwork: () => askStudio({ type: "DARAVOR_POLL_WAN_TELEMETRY" }),
    shareCellular: (enable: boolean) => askStudio({ type: "DARAVOR_SET_CELLULAR_RELAY", enable }),

    calcFreight,
  });

  addEventListener("DOMContentLoaded", () => {
    // The markup isn't there yet when `givePageFunctions` runs, so whatever looks for elements
    // waits for this event.
    if (document.querySelector("[data-by=studio]")) keepFields();
    if (!byId("networkLines")) return;
    // What is already stored shows at once; the request after it asks for newer data, and each
    // change draws the lists again.
    showNetwork();
    daraVorDb.onChange(showNetwork);
    askStudio({ type: "DARAVOR_POLL_WAN_TELEMETRY" });
  });

  addEventListener("message", ({ source, data }: MessageEvent<{ type?: string; place?: string; html?: string }>) => {
    // The sender is checked first, so the data of others isn't even read. A place that this page
    // lacks gives null, and nothing is drawn.
    const lists = source === parent && data.type === "daravor_desk" && byId(data.place ?? "");
    // The form beside them keeps what is being typed.
    if (lists) Reflect.apply(draw, lists, [data.html ?? ""]);
  });

  addEventListener("message", ({ source, data }: MessageEvent<{ type?: string; summary?: string }>) => {
    const result = byId("vinResult");
    if (source !== parent || data.type !== "daravor_vehicle" || !result) return;
    result.replaceChildren();
    add(result, "p", data.summary ?? "");
    const part = byId("wantedPart")?.value.trim();
    const vin = byId("vin")?.value.trim();
    if (!part || !vin) return;
    const compare = add(result, "button", `Compare offers for "${part}"`);
    // Part and VIN are those from when the answer came; typing afterwards doesn't change what this
    // button asks.
    compare.onclick = () => sendToBot(`Decode the VIN ${vin} and compare what the wholesale portals want for: ${part}`);
  });

  addEventListener("message", ({ source, data }: MessageEvent<{ type?: string; picture?: string; note?: string }>) => {
    if (source !== parent || data.type !== "daravor_artwork") return;
    const [artwork, note] = [byId("artwork"), byId("artworkNote")];
    if (note) note.textContent = data.note ?? "";
    // Without a new picture, the former one stays.
    if (artwork && data.picture) Object.assign(artwork, { src: data.picture, hidden: false });
  });

  /** Whoever follows changes isn't drawn anew with each: what stands in the page's fields would be gone. */
  function keepFields(): void {
    const fields = [...document.querySelectorAll<HTMLInputElement>("[data-kept]")];
    const show = () => {
      // A field remains the active element when the window loses the focus, so `hasFocus` decides
      // whether somebody may be typing in it.
      const writtenIn = document.hasFocus() ? document.activeElement : null;
      // A field that its owner has emptied is stored as "" and stays empty; only one that was
      // never stored gets its default.
      for (const field of fields) if (field !== writtenIn) field.value = localStorage.getItem(field.id) ?? field.defaultValue;
      // Values set by a script fire no `input` event, so the result has to be worked out here.
      calcFreight();
    };
    show();
    daraVorDb.onChange(show);
    for (const field of fields) field.addEventListener("input", () => localStorage.setItem(field.id, field.value));
  }

  function calcFreight(): void {
    const rate = numberIn("freightRate");
    const miles = numberIn("loadedMiles") + numberIn("deadheadMiles");
    const milesPerGallon = numberIn("milesPerGallon");
    const result = byId("freightResult");
    if (!result) return;
    // One NaN makes the whole sum NaN, so a single check covers all five fields.
    if (Number.isNaN(rate + miles + milesPerGallon + numberIn("dieselPrice"))) {
      result.textContent = "Enter one number in each field.";
      return;
    }
    // Empty fields count as 0, and both numbers are divided by below.
    if (miles <= 0 || milesPerGallon <= 0) {
      result.textContent = "Enter the miles and how far the truck gets on a gallon.";
      return;
    }
    // For 745 miles, 10 to the gallon, a price of 3.85 and a rate of 2,450, fuel is about 286.83
    // and factoring 61.25. That leaves some 2,101.92, or 2.82 for each mile, the empty ones
    // included.
    const fuel = (miles / milesPerGallon) * numberIn("dieselPrice");
    const factoring = rate * 0.025;
    const profit = rate - fuel - factoring;
    result.textContent = `Total Miles: ${miles.toLocaleString("en-US")} mi • Est. Fuel Cost: ${money(fuel)} • Factoring (2.5%): ${money(factoring)} → TRUE NET PROFIT: ${money(profit)} (${money(profit / miles)} / All-Miles)`;
  }

  function showNetwork(): void {
    // Clears the list first, so that drawing it again doesn't double its lines.
    const fill = (id: string, lines: string[], otherwise: string) => {
      const list = byId(id);
      list?.replaceChildren();
      for (const line of lines.length > 0 ? lines : [otherwise]) if (list) add(list, "li", line);
    };
    const [latest = {}] = daraVorDb.listRecords("wan_telemetry");
    // Takes out what isn't to be listed by name; the rest matters only for a record without a list
    // of adapters.
    const { adapters, neighbors, id: _id, updatedAt: _updatedAt, ...phone } = latest;
    // Such a record is shown field by field: `{ signal: 4 }` becomes "signal: 4". With no record
    // at all there are no lines, and `fill` can fall back to its other text.
    const adapterLines = Array.isArray(adapters)
      ? (adapters as Record<string, string>[]).map(({ adapterName, sourceIp, description }) => `${adapterName}: ${sourceIp}${description ? ` (${description})` : ""}`)
      : Object.entries(phone).map(([name, value]) => `${name}: ${typeof value === "object" ? JSON.stringify(value) : String(value)}`);
    if (Array.isArray(neighbors)) adapterLines.push(`${neighbors.length} other device(s) in the network`);
    const relays = daraVorDb.listRecords("wan_relay_nodes")
      .map((node) => `📱 ${String(node["deviceModel"])} at ${String(node["wifiIp"])}:${String(node["relayPort"])}: ${node["relayActive"] ? "shares its connection" : "doesn't share its connection"}`);
    fill("networkLines", [...adapterLines, ...relays], "Nothing is known yet.");
    // Newest first, so that the cut below drops the oldest beyond 20.
    const measured = daraVorDb.listRecords("multiwan_diagnostics").sort((one, other) => Number(other["updatedAt"]) - Number(one["updatedAt"]));
    fill("networkMeasured", measured.slice(0, 20).map(({ title, value, updatedAt }) =>
      `${new Date(Number(updatedAt)).toLocaleString()} — ${String(title)}: ${String(value)}`), "Ask the bot to compare your connections.");
  }
}
