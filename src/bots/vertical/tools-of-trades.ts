import type { businessToolFacts } from "#common/tools/business-tools.ts";
import { sendsCrews } from "./field-service.ts";
import { evaluateStreamVoiceOrGestureTrigger } from "./stream-cues.ts";

type TradeTool = keyof typeof businessToolFacts;

/** The tools that a bot's trade needs, and that other bots aren't told of. */
const toolsOfTrades: Readonly<Partial<Record<string, readonly TradeTool[]>>> = {
  "official-tcg-pack-rip-stream-director": ["trigger_obs_stream_action", "create_tcg_tradein_order", "audit_tcg_barcode_receiving"],
  "official-obs-gesture-director": ["trigger_obs_stream_action"],
  "official-live-shopping-seller": ["update_buyer_stacks", "create_tcg_tradein_order", "audit_tcg_barcode_receiving"],
  "official-auto-vin-parts-hunter": ["decode_vin_and_compare_parts"],
  "official-field-service-estimator": ["analyze_jobsite_photo_and_stage_quote"],
};

/** Also what the request itself shows to be needed, whichever bot it goes to. */
export function toolsOfTrade(botId: string, request: string): readonly TradeTool[] {
  const needed: (TradeTool | false)[] = [
    vehicleNumber.test(request) && "decode_vin_and_compare_parts",
    sendsCrews() && quote.test(request) && "analyze_jobsite_photo_and_stage_quote",
    evaluateStreamVoiceOrGestureTrigger({ voiceTranscript: request }).matched && "trigger_obs_stream_action",
  ];
  return [...new Set([...(toolsOfTrades[botId] ?? []), ...needed.filter((tool) => tool !== false)])];
}

/** What the bots of all trades work with. */
export const allTradeTools: readonly TradeTool[] = [...new Set(Object.values(toolsOfTrades).flatMap((tools = []) => tools))];

/** Seventeen letters and digits, without I, O and Q; the last ones count the vehicles. */
const vehicleNumber = /\b(?=\d*[A-Z])[A-HJ-NPR-Z\d]{13}\d{4}\b/i;

const quote = /(?<!\p{L})(?:quot(?:e|ing|ation)|estimat|bid|charge|price|how much|angebot|offert|kosten|presupuesto|cotizaci|devis|preventivo|orçamento)/iu;
