import { z } from "zod";
import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";

interface WantedCard {
  cardName: string;
  game?: string | undefined;
  setName?: string | undefined;
  foil?: boolean | undefined;
}

export interface CardPrice {
  marketUnitUsd: number;
  setName: string;
}

const usd = z.coerce.number().positive().optional().catch(undefined);
const magicCardSchema = z.object({ set_name: z.string(), prices: z.object({ usd, usd_foil: usd }) });
const pokemonCardsSchema = z.object({
  data: z.array(z.object({
    set: z.object({ name: z.string() }),
    tcgplayer: z.object({ prices: z.record(z.string(), z.object({ market: usd })) }).optional().catch(undefined),
  })),
});

/** What a card is sold for at present; null where nobody tells. Without a game, each is asked. */
export async function findCardPrice(card: WantedCard): Promise<CardPrice | null> {
  // Shops buy other things as well, and there is a card called "Fork".
  if (!card.game && !card.setName && card.foil === undefined) return null;
  const game = card.game?.toLowerCase().normalize("NFD").replace(/[^a-z]/g, "") ?? "";
  if (game.startsWith("pokemon")) return priceOfPokemonCard(card);
  return (await priceOfMagicCard(card)) ?? (game ? null : priceOfPokemonCard(card));
}

async function priceOfMagicCard({ cardName, foil = false }: WantedCard): Promise<CardPrice | null> {
  const { data } = magicCardSchema.safeParse((await callOfficialApi({ provider: "scryfall", query: cardName, action: "find_card" })).data);
  const marketUnitUsd = foil ? (data?.prices.usd_foil ?? data?.prices.usd) : (data?.prices.usd ?? data?.prices.usd_foil);
  return data && marketUnitUsd ? { marketUnitUsd, setName: data.set_name } : null;
}

async function priceOfPokemonCard({ cardName, foil = false, setName = "" }: WantedCard): Promise<CardPrice | null> {
  const answer = await callOfficialApi({ provider: "pokemon_tcg", query: cardName, action: "find_cards" });
  const priced = (pokemonCardsSchema.safeParse(answer.data).data?.data ?? []).flatMap(({ set, tcgplayer }) => {
    const prices = Object.entries(tcgplayer?.prices ?? {}).flatMap(([kind, { market }]) => (market ? [{ isFoil: /holo/i.test(kind), market }] : []));
    const price = prices.find(({ isFoil }) => isFoil === foil) ?? prices[0];
    return price ? [{ marketUnitUsd: price.market, setName: set.name }] : [];
  });
  return priced.find((card) => card.setName.toLowerCase() === setName.trim().toLowerCase()) ?? priced[0] ?? null;
}
