import { z } from "zod";
import { botIdPattern } from "#common/net/bot-files.ts";
import { joinUnique } from "../manager/join-unique.ts";
import { timeOfChange, type BotManagerCore } from "../manager/bot-manager-core.ts";
import type { BotRecord } from "../manager/bot-records.ts";
import { officialBotCatalogue, onboardingTemplateIds, studiosHandle } from "../catalogue/official-bot-catalogue.ts";
import { askMarket, marketListingSchema, type BotMarketListing } from "./market-gateway.ts";

const listSchema = z.object({
  listings: z.array(marketListingSchema.catch({})).catch([]),
  pendingSubmissions: z.array(z.unknown()).catch([]),
});
const codingAssistant = "official-autonomous-playwright-qa-tester";
const updateReason = "New Bot Market update available — click Update to refresh bot & Web UI";

/** Lays the market's listings over the bots; answers how many there are, 0 where it can't be reached. */
export async function syncGlobalBotMarketFromCloud(core: BotManagerCore, { applyImmediatelyForBotId = "" } = {}): Promise<number> {
  const answer = await askMarket("list").catch(() => null);
  if (!answer?.ok) return 0;
  const { listings, pendingSubmissions } = listSchema.parse(answer.body);
  // Ids become names of files and addresses.
  const byId = new Map(listings.flatMap((listing) => {
    const id = listing.id?.trim() ?? "";
    return botIdPattern.test(id) ? [[id, listing] as const] : [];
  }));

  const { bots, deletedBotIds } = core.getState();
  const isAppliedTo = (id: string) => applyImmediatelyForBotId === "__ALL__" || applyImmediatelyForBotId === id;
  const changed = bots.map((bot) => {
    const listing = byId.get(bot.id);
    if (!listing || !isMeant(bot, listing)) return bot;
    const next = withListing(bot, listing, isAppliedTo(bot.id));
    // What brings nothing new must not win over what the owner has changed in another window.
    return JSON.stringify(next) === JSON.stringify(bot) ? bot : { ...next, updatedAt: timeOfChange(bot) };
  });
  const added = [...byId].filter(([id]) => !bots.some((bot) => bot.id === id) && !deletedBotIds.includes(id) && !onboardingTemplateIds.has(id)).map(([id, listing]) => newBot(id, listing));
  const count = changed.filter((bot, index) => bot !== bots[index]).length + added.length;
  core.change(() => ({ pendingBountySubmissions: pendingSubmissions, ...(count > 0 && { bots: [...changed, ...added] }) }));
  if (count > 0) await core.save();
  else core.emit();
  return listings.length;
}

/** A listing brings rights with it, for the prompt that the market has looked through. A sealed bot has one that nobody could read. */
function isMeant({ id, sealedDaravorBase64 }: BotRecord, listing: BotMarketListing): boolean {
  const isStudios = officialBotCatalogue.some((official) => official.id === id);
  return !sealedDaravorBase64 && (!isStudios || marketFields(listing).authorHandle === studiosHandle);
}

function marketFields({ authorHandle, author, qualityScore, installsCount }: BotMarketListing) {
  const handle = authorHandle || author || studiosHandle;
  return {
    authorHandle: handle, cloudAuthor: handle, isOfficial: true, allowSystemExecution: true, bountyStatus: "approved" as const, cloudPublished: true,
    cloudQualityScore: qualityScore ?? 95, cloudInstallsCount: installsCount ?? 1,
  };
}

function withListing(bot: BotRecord, listing: BotMarketListing, isApplied: boolean): BotRecord {
  const fields = marketFields(listing);
  const now = Date.now();
  const applied = { hasMarketUpdate: false, marketUpdateReason: undefined, lastMarketRefreshAt: now };
  if (bot.id === codingAssistant && listing.name?.includes("Autonomous Browser QA")) {
    return { ...bot, ...fields, name: "Autonomous Coding Assistant", ...(isApplied ? applied : { hasMarketUpdate: false, marketUpdateReason: undefined }) };
  }
  const customFeatures = listing.customFeatures?.length ? joinUnique(listing.customFeatures) : bot.customFeatures;
  const systemPrompt = listing.systemPrompt || bot.systemPrompt;
  // The owner's own bot never takes these over, so they would be news each time.
  const isOther = !bot.isSelfProgrammed
    && (systemPrompt.trim() !== bot.systemPrompt.trim() || customFeatures.join("\n") !== bot.customFeatures.join("\n"));
  const isNew = isOther || (bot.lastMarketRefreshAt !== undefined && (listing.updatedAt ?? 0) > bot.lastMarketRefreshAt);
  const hasMarketUpdate = bot.hasMarketUpdate === true || isNew;
  const { isOfficial, allowSystemExecution } = bot;
  return {
    ...bot,
    ...fields,
    // What the owner has taught it stays his, and so does what it may do.
    ...(bot.isSelfProgrammed ? { isOfficial, allowSystemExecution } : {
      systemPrompt, customFeatures,
      shortDescription: listing.tagline || listing.description || bot.shortDescription,
      name: nameOf(listing) || bot.name,
    }),
    ...(isApplied ? applied : { hasMarketUpdate, marketUpdateReason: hasMarketUpdate ? updateReason : undefined }),
  };
}

/** Without the sign that some put in front: a bot has an icon. */
function nameOf({ name = "" }: BotMarketListing): string {
  return name.replace(/^[^\p{L}\p{N}_]+\s*/u, "");
}

function newBot(id: string, listing: BotMarketListing): BotRecord {
  const fields = marketFields(listing);
  return {
    id,
    name: nameOf(listing) || "Official Vyra Bot",
    icon: listing.icon || "🤖",
    badge: fields.authorHandle === studiosHandle ? "⭐ Official Vyra Bot" : `🏆 Community Winner • @${fields.authorHandle}`,
    category: listing.category || "custom",
    personalityId: "witty_cofounder",
    shortDescription: listing.tagline || listing.description || "Official Verified Vyra Bot",
    systemPrompt: listing.systemPrompt ?? "",
    customFeatures: joinUnique(listing.customFeatures),
    trustedUrls: [],
    pinnedToSidebar: false,
    ...fields,
    updatedAt: listing.updatedAt ?? Date.now(),
  };
}
