/** Runs in an app's page: what the buttons and fields of its templates call. */
export function givePageFunctions(): void {
  const byId = (id: string) => document.getElementById(id) as HTMLInputElement | null;
  const numberIn = (id: string) => Number(byId(id)?.value) || 0;
  const dollars = (amount: number) => `${amount < 0 ? "-" : ""}$${Math.abs(amount).toLocaleString("en-US", { minimumFractionDigits: 2, maximumFractionDigits: 2 })}`;

  Object.assign(globalThis, {
    dispatchNotes(primaryTask: string) {
      (globalThis as unknown as { sendToBot: (text: string) => void }).sendToBot(byId("quickNotesPad")?.value.trim() || primaryTask);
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
