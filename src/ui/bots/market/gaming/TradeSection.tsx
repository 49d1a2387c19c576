/*
 * Offers two forms that have the companion write into the game: a whisper to a seller, and an
 * offer in the trade chat. Both go through write, which shows a waiting text and then the
 * companion's answer. Because they share one status, neither can be submitted from its button
 * while the other is still on its way. Below them stands the feed of trade activity from the
 * manager's state.
 */
import { Send, Tag } from "lucide-react";
import { useState } from "react";
import type { GameCompanion } from "#bots/game/game-companion.ts";
import { botManager } from "#bots/manager/bot-manager.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Form } from "../../../kit/fields/Form.tsx";
import { TextInput } from "../../../kit/fields/TextInput.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";

/**
 * Serves as the text shown and as the mark that a write is under way: isWriting compares the
 * status with it. An answer with exactly these words would therefore keep the buttons disabled.
 */
const onItsWay = "Go back to your game: it is written as soon as the game is in front.";

/** Whispers to sellers, and offers what the owner sells. */
export function TradeSection({ companion }: { companion: GameCompanion }) {
  // Follows the manager, so the forms appear as soon as a session has a window and give way to the
  // hint when it has none.
  const { tradeActivityFeed, playedWindow } = useServiceState(botManager);
  const [whisper, setWhisper] = useState({ seller: "", message: "Hi! I'll buy your listed item right now at your asking price — invite me!" });
  // The item's name starts empty, which keeps Offer disabled until the owner names something; the
  // stats and the price are starting values to overwrite.
  const [item, setItem] = useState({ itemName: "", statsSummary: "800 IP 2GA Crit + Vuln", askingPriceGold: "1.2B" });
  const [status, setStatus] = useState("");
  const isWriting = status === onItsWay;

  // The work has already begun when it gets here, as the caller passes the promise and not a
  // function. The waiting text is set before the await, so it is visible while the companion waits
  // for the game.
  async function write(work: Promise<{ message: string }>) {
    setStatus(onItsWay);
    setStatus((await work).message);
  }

  // Has to stay below the hooks, since React needs the same hooks in the same order on every
  // render.
  if (!playedWindow) return <p className="text-soft">Start above, so that the co-pilot knows the game's window.</p>;
  return (
    <div className="flex flex-col gap-3">
      <Form onSubmit={() => write(companion.sendInstantTradeWhisper(whisper.seller, whisper.message))} className="flex flex-wrap gap-2">
        <TextInput aria-label="Seller" placeholder="Seller" value={whisper.seller} onChange={(seller) => setWhisper({ ...whisper, seller })} />
        <TextInput aria-label="Message" value={whisper.message} onChange={(message) => setWhisper({ ...whisper, message })} className="min-w-40 flex-1" />
        <Button type="submit" icon={Send} disabled={!whisper.seller.trim() || isWriting}>Whisper</Button>
      </Form>
      <Form onSubmit={() => write(companion.broadcastForSaleInTradeChat(item))} className="flex flex-wrap gap-2">
        <TextInput aria-label="Item to sell" placeholder="Item to sell" value={item.itemName} onChange={(itemName) => setItem({ ...item, itemName })} />
        <TextInput aria-label="Its stats" value={item.statsSummary} onChange={(statsSummary) => setItem({ ...item, statsSummary })} className="min-w-40 flex-1" />
        <TextInput aria-label="Price in gold" value={item.askingPriceGold} onChange={(askingPriceGold) => setItem({ ...item, askingPriceGold })} className="w-24" />
        <Button type="submit" icon={Tag} disabled={!item.itemName.trim() || isWriting}>Offer</Button>
      </Form>
      {status && <output>{status}</output>}
      <ul aria-label="Written so far" className="text-soft">{tradeActivityFeed.map(({ id, text }) => <li key={id}>{text}</li>)}</ul>
    </div>
  );
}
