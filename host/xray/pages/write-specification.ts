/*
 * Turns the facts about a page into one Markdown text, with sections for frameworks, data, back
 * end, pages and look below a title. A section without content becomes `false` and is dropped
 * before joining, so no heading stands alone. Lines within a section are joined by one line break,
 * sections by a blank line.
 */
import type { ApiExchange, WebInspection } from "#common/operations/xray-operations.ts";

/**
 * The finished text is itself a part of the inspection, so it can't be among the facts from which
 * it is written.
 */
type Facts = Omit<WebInspection, "cleanRoomSpecMarkdown">;

const longestFields = 400;

/** From which the like can be built without the original. How it looks stands in it only where that may be taken over. */
export function writeSpecification({ mode, pageUrl, frameworks, discoveredRoutes, erd, apiExchanges, designTokens }: Facts): string {
  // Kinds without any value are dropped here, so an empty `look` means that nothing was counted.
  const look = Object.entries({
    Colours: designTokens.colors, Fonts: designTokens.fonts, "Font sizes": designTokens.fontSizes,
    Radii: designTokens.radii, Shadows: designTokens.shadows, Spacings: designTokens.spacings,
  }).filter(([, values]) => values.length > 0).map(([name, values]) => `- ${name}: ${values.join(" | ")}`);
  const sections = [
    [`# Specification: ${new URL(pageUrl).host}`, "Written from what the app's page shows and exchanges: no code, texts or records of the original."],
    frameworks.length > 0 && ["## Made with", frameworks.join(", ")],
    erd.entities.length > 0 && ["## Data", "```mermaid", ...drawEntities(erd.entities), "```"],
    apiExchanges.length > 0 && ["## Back end", ...apiExchanges.map(describeExchange)],
    discoveredRoutes.length > 0 && ["## Pages", ...discoveredRoutes.map((route) => `- ${route}`)],
    mode === "ui_clone_extend" && look.length > 0 && ["## Look", ...look],
  ];
  return sections.filter((section) => section !== false).map((section) => section.join("\n")).join("\n\n");
}

function drawEntities(entities: WebInspection["erd"]["entities"]): string[] {
  // The notation knows no other characters in names.
  const plain = (name: string) => name.replace(/^\W+/, "").replace(/\W+/g, "_") || "entry";
  // Each field is written as type, then name: `address.city` of type `string` becomes `string
  // address_city`. A name with nothing left after cleaning becomes `entry`, as an empty one would
  // break the diagram.
  const boxes = entities.flatMap(({ name, fields }) => [
    `  ${plain(name)} {`, ...Object.entries(fields).map(([field, type]) => `    ${plain(type)} ${plain(field)}`), "  }",
  ]);
  return ["erDiagram", ...boxes];
}

function describeExchange({ method, pathPattern, statusCode, requestFields = {}, responseFields = {} }: ApiExchange): string {
  const describe = (fields: Record<string, string>) => {
    const text = Object.entries(fields).map(([name, type]) => `${name}: ${type}`).join(", ");
    // Cuts by length and not by field, so the last field may end in the middle of its name or
    // type.
    return text.length > longestFields ? `${text.slice(0, longestFields)}…` : text;
  };
  const sends = describe(requestFields);
  const gets = describe(responseFields);
  // An empty description adds nothing, not even its label: an exchange with only an answer reads
  // `- GET /api/orders → 200 | gets total: number`.
  return `- ${method} ${pathPattern} → ${statusCode}${sends && ` | sends ${sends}`}${gets && ` | gets ${gets}`}`;
}
