import type { businessToolFacts } from "#common/tools/business-tools.ts";

type TradeTool = keyof typeof businessToolFacts;

/** The tools that a bot's trade needs, and that other bots aren't told of. */
const toolsOfTrades: Readonly<Partial<Record<string, readonly TradeTool[]>>> = {
  "official-tcg-pack-rip-stream-director": ["trigger_obs_stream_action", "create_tcg_tradein_order", "audit_tcg_barcode_receiving"],
  "official-obs-gesture-director": ["trigger_obs_stream_action"],
  "official-live-shopping-seller": ["create_tcg_tradein_order", "audit_tcg_barcode_receiving"],
  "official-auto-vin-parts-hunter": ["decode_vin_and_compare_parts"],
  "official-field-service-estimator": ["analyze_jobsite_photo_and_stage_quote"],
};

export function toolsOfTrade(botId: string): readonly TradeTool[] {
  return toolsOfTrades[botId] ?? [];
}
