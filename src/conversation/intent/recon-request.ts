import { wishPattern } from "#common/guards/owner/owners-speech.ts";
import { knownServiceDomains } from "#common/services/named-services.ts";
import { phrasePattern } from "#common/text/phrase-pattern.ts";
import { bareDomainsIn } from "#common/text/web-addresses.ts";

const recon = wishPattern(
  "reverse(?:-|\\s*)engineer(?:ing)?", "xray_inspect_(?:web|binary)", "vesk (?:reverse|lookup|analysis|inspect|decompile|mcp)", "decompile",
  "x-?ray (?:it|that|this|[\\w-]{3,}\\.[a-z]{2,})",
  "clean(?:-|\\s*)room (?:rebuild|spec|wireframe|benchmark)",
  // Not "Clone the site to staging"
  "clone (?:this|that|the) (?:website|site|web\\s*app|app|application|software|ui|layout)(?! (?:on)?to(?!\\w))",
  "(?:recreate|rebuild) (?:this|that) (?:website|site|app|ui|page|layout)",
  "how (?:this|that|the) (?:website|site|app|page|software) (?:is|was) (?:built|architected|implemented)",
  "how(?:'s| is| was) (?:this|that|the) (?:website|site|app|page|software) (?:built|architected|implemented)",
  "start a new project (?:like|based on)",
);
/** The vet does the first, too, and a roofer the second. */
const mayBeRecon = wishPattern("x-?ray", "deconstruct", "tear\\s*down", "template and layout", "layout of every page");
const plan = wishPattern(
  "(?:make|draft|build|create) (?:a )?(?:plan|blueprint)",
  "add (?:these|those|its|similar|their) features? (?:to|into) (?:our|my)", "harvest features? (?:to|into) (?:our|my)",
  "benchmark (?:its|the|this) (?:ui|ux|layout|architecture)", "recreate (?:it|this|that) in (?:our|my)",
);
const inspection = phrasePattern(
  "inspect", "study", "analyze", "reverse", "look at", "click through", "every page", "layout", "workflow", "wireframe", "ui", "design tokens",
);
/** "Look at the weather, and make a plan for the week" inspects no app. */
const software = phrasePattern(
  "(?:web ?|home ?)pages?", "(?:this|that|their) page", "(?:web ?)?(?:site|app)s?", "applications?", "software", "portals?",
  "screens?", "tabs?", "(?:link|menu|view)s?", "ui", "ux", "https?",
);
const ownThings = phrasePattern("our", "my");
const othersThings = phrasePattern("their", "its", "competitors?", "competitor's", "(?:this|that) (?:site|website|app|page|ui|layout|workflow)", "https?");
const programFile = /\w\.(?:exe|dll|asar|apk)\b/i;
const programInspection = phrasePattern(
  "inspect", "analyze", "reverse", "decompile", "disassemble", "extract", "strings", "binary",
);

/** The owner wants to know how somebody else's website or program is built. An address alone never means that. */
export function isReconRequest(prompt: string): boolean {
  return recon.test(prompt)
    || ((mayBeRecon.test(prompt) || (plan.test(prompt) && inspection.test(prompt) && !isAboutOwnThings(prompt))) && isAboutSoftware(prompt))
    || (programFile.test(prompt) && programInspection.test(prompt));
}

function isAboutSoftware(prompt: string): boolean {
  return software.test(prompt) || bareDomainsIn(prompt).length > 0 || knownServiceDomains(prompt).length > 0;
}

/** "Make a plan for the new UI of our app". */
function isAboutOwnThings(prompt: string): boolean {
  return ownThings.test(prompt) && !othersThings.test(prompt);
}
