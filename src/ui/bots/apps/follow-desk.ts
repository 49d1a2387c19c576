/** Their apps list what the owner's shop buys and sells. */
const deskBotIds = ["official-live-shopping-seller", "official-tcg-pack-rip-stream-director"];

/** Shows such an app what anybody notes of buyers and of collections, in whichever window. Gives back what ends that. */
export function followDesk(botId: string, tell: (change: object) => void): () => void {
  if (!deskBotIds.includes(botId)) return () => {};
  let stops: (() => void)[] | null = [];
  void Promise.all([
    import("#bots/vertical/buyer-stacks.ts"), import("#bots/vertical/trade-in-orders.ts"), import("#bots/apps/templates/packing-table.ts"), import("#bots/apps/templates/trade-in-desk.ts"),
  ]).then(([{ buyerStacks }, { buyOrders }, { saleLists }, { tradeIns }]) => {
    stops &&= [
      buyerStacks.subscribe(() => tell({ type: "daravor_desk", place: "saleLists", html: saleLists() })),
      buyOrders.subscribe(() => tell({ type: "daravor_desk", place: "tradeIns", html: tradeIns() })),
    ];
  });
  return () => {
    stops?.forEach((stop) => stop());
    stops = null;
  };
}
