import type { knowledgeToolFacts } from "#common/tools/knowledge-tools.ts";
import type { HandlersOf } from "./extended-tools.ts";
import { learnWebsite } from "./learn-website.ts";
import { xrayTools } from "./xray-tools.ts";

export const knowledgeTools: HandlersOf<typeof knowledgeToolFacts> = {
  ...xrayTools,
  learn_website_autonomous: learnWebsite,
};
