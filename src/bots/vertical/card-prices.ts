/*
 * Finds the market price in US dollars of one trading card, at Scryfall for Magic or at a Pokémon
 * TCG source. The game picks the source; with none named, Pokémon is asked only after Magic gave
 * no price. Answers go through zod schemas, so one of an unexpected shape counts as no price
 * instead of throwing.
 */
import { z } from "zod";
import { callOfficialApi } from "#connectors/official-api/call-official-api.ts";
import { isSameSet } from "./trade-in-order.ts";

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

/**
 * Prices may come as text: "12.50" becomes 12.5. Null coerces to 0, which isn't positive, so it
 * ends as undefined and the rest of the card still parses.
 */
const usd = z.coerce.number().positive().optional().catch(undefined);
const magicCardSchema = z.object({ name: z.string().catch(""), set_name: z.string(), prices: z.object({ usd, usd_foil: usd }) });
const printingsSchema = z.object({ data: z.array(magicCardSchema) });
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
  // NFD splits "é" into "e" and an accent, which the replace drops: "Pokémon TCG" becomes
  // "pokemontcg". Lowercasing has to come first, or capitals would be dropped too.
  const game = card.game?.toLowerCase().normalize("NFD").replace(/[^a-z]/g, "") ?? "";
  if (game.startsWith("pokemon")) return priceOfPokemonCard(card);
  return (await priceOfMagicCard(card)) ?? (game ? null : priceOfPokemonCard(card));
}

async function priceOfMagicCard({ cardName, foil = false, setName }: WantedCard): Promise<CardPrice | null> {
  const { data: usual } = magicCardSchema.safeParse((await callOfficialApi({ provider: "scryfall", query: cardName, action: "find_card" })).data);
  if (!usual) return null;
  // The second request is made only when the usual printing is of another set. If it finds
  // nothing, the usual printing is priced, so the returned setName may differ from the wanted one.
  const { set_name, prices } = (setName && !isSameSet(usual.set_name, setName) && (await findPrinting(usual.name, setName))) || usual;
  // A missing finish falls back to the other: foil wanted, with usd 3 and no usd_foil, gives 3.
  const marketUnitUsd = foil ? (prices.usd_foil ?? prices.usd) : (prices.usd ?? prices.usd_foil);
  return marketUnitUsd ? { marketUnitUsd, setName: set_name } : null;
}

/** One from a card's first set can cost a hundred times as much as the usual one. */
async function findPrinting(name: string, setName: string) {
  const answer = await callOfficialApi({ provider: "scryfall", query: `!"${name}" unique:prints`, action: "search_cards" });
  return printingsSchema.safeParse(answer.data).data?.data.find(({ set_name }) => isSameSet(set_name, setName));
}

async function priceOfPokemonCard({ cardName, foil = false, setName = "" }: WantedCard): Promise<CardPrice | null> {
  const answer = await callOfficialApi({ provider: "pokemon_tcg", query: cardName, action: "find_prices" });
  const priced = (pokemonCardsSchema.safeParse(answer.data).data?.data ?? []).flatMap(({ set, tcgplayer }) => {
    // Kinds such as "holofoil" and "reverseHolofoil" count as foil, "normal" doesn't. Kinds
    // without a market price drop out here, so prices[0] below always has one.
    const prices = Object.entries(tcgplayer?.prices ?? {}).flatMap(([kind, { market }]) => (market ? [{ isFoil: /holo/i.test(kind), market }] : []));
    const price = prices.find(({ isFoil }) => isFoil === foil) ?? prices[0];
    return price ? [{ marketUnitUsd: price.market, setName: set.name }] : [];
  });
  return priced.find((card) => isSameSet(card.setName, setName)) ?? priced[0] ?? null;
}
