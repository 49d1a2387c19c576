/** Runs in an app's page: what the buttons and fields of its templates call. */
export function givePageFunctions(): void {
  const byId = (id: string) => document.getElementById(id) as HTMLInputElement | null;
  const numberIn = (id: string) => Number(byId(id)?.value) || 0;
  const dollars = (amount: number) => `${amount < 0 ? "-" : ""}$${Math.abs(amount).toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;

  const studio = globalThis as unknown as { sendToBot: (text: string) => void; askStudio: (errand: object) => Promise<string> };
  /** With what comes of it in the element that has the id. */
  const askFor = async (errand: object, resultId: string) => {
    const result = byId(resultId);
    if (!result) return;
    result.textContent = "…";
    result.textContent = await studio.askStudio(errand);
  };
  const showOnStream = (cue: object) => void askFor({ errand: "show_on_overlay", cue }, "streamResult");

  Object.assign(globalThis, {
    dispatchNotes(primaryTask: string) {
      studio.sendToBot(byId("quickNotesPad")?.value.trim() || primaryTask);
    },

    openObsOverlayWindow: () => void askFor({ errand: "open_overlay" }, "streamResult"),
    pushCardPullToOverlay: () => showOnStream({ type: "card_pull", name: byId("pullName")?.value ?? "", price: byId("pullPrice")?.value ?? "" }),
    triggerOverlayTier: (tier: number, buyer: string, amount: number) => showOnStream({ type: "tier", tier, buyer, amount }),

    decodeVinLive: () => void askFor({ errand: "decode_vin", vin: byId("vinField")?.value ?? "" }, "vinResult"),
    comparePortals() {
      const vehicle = byId("vinResult")?.textContent?.trim() || byId("vinField")?.value.trim() || "this vehicle";
      studio.sendToBot(`Compare what the wholesale portals ask for "${byId("partField")?.value.trim() || "the usual wear parts"}" for ${vehicle}`);
    },

    /** One of several papers on the page. */
    printOnly(part: Element) {
      part.closest("details")?.setAttribute("open", "");
      part.classList.add("printed");
      print();
      part.classList.remove("printed");
    },

    toggleZoneGrid() {
      const grid = byId("zoneGrid");
      if (grid) grid.style.opacity = grid.style.opacity === "0" ? "0.85" : "0";
    },

    calcFreight() {
      const rate = numberIn("freightRate");
      const miles = numberIn("loadedMiles") + numberIn("deadheadMiles");
      const milesPerGallon = numberIn("milesPerGallon");
      const result = byId("freightResult");
      if (!result) return;
      if (miles <= 0 || milesPerGallon <= 0) {
        result.textContent = "Enter the miles and how far the truck gets on a gallon.";
        return;
      }
      const fuel = (miles / milesPerGallon) * numberIn("dieselPrice");
      const factoring = rate * 0.025;
      const profit = rate - fuel - factoring;
      result.textContent = `Total Miles: ${miles.toLocaleString("en-US")} mi • Est. Fuel Cost: ${dollars(fuel)} • Factoring (2.5%): ${dollars(factoring)} → TRUE NET PROFIT: ${dollars(profit)} (${dollars(profit / miles)} / All-Miles)`;
    },
  });
  addEventListener("DOMContentLoaded", () => (globalThis as unknown as { calcFreight: () => void }).calcFreight());
}
