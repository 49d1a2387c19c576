export const saleBotId = "official-live-shopping-seller";

/** Shows the seller's app what anybody notes of the sale's buyers, in whichever window. Gives back what ends that. */
export function followSale(tell: (change: object) => void): () => void {
  let stop = () => {};
  let isStopped = false;
  void Promise.all([import("#bots/vertical/buyer-stacks.ts"), import("#bots/apps/templates/packing-table.ts")]).then(([{ buyerStacks }, { saleLists }]) => {
    if (!isStopped) stop = buyerStacks.subscribe(() => tell({ type: "daravor_sale", html: saleLists() }));
  });
  return () => {
    isStopped = true;
    stop();
  };
}
