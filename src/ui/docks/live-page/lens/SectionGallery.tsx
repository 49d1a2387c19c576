/*
 * Shows a page's sections as tiles in the page's own colours and makes the chosen one the subject
 * of what comes next. Sections are read from the live page when asked for, and planned ones from
 * blueprints join the same list. Choosing records the selection with the dispatcher; a section
 * that stands on the page is also kept as the picked element, and the composer gets the focus. A
 * planned one is handed over as a build task instead, and the dispatcher settles whether it goes
 * through the chat.
 */
import { Code, Hammer, Plus, RefreshCw } from "lucide-react";
import { useState, type RefObject } from "react";
import { getCurrentChatSessionId } from "#conversation/session/chat-store.ts";
import { copyText } from "#platform/copy-text.ts";
import { appAtlas } from "#workbench/atlas/app-atlas.ts";
import { patchActiveVisualCard } from "#workbench/card-context/card-context-store.ts";
import { resolvePickedElement } from "#workbench/card-context/picked-element.ts";
import { visualTaskDispatcher } from "#workbench/visual-task/visual-task-dispatcher.ts";
import { focusComposer } from "../../../chat/composer/focus-composer.ts";
import { classes } from "../../../kit/classes.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { Menu } from "../../../kit/overlays/Menu.tsx";
import { TargetEngineSelect } from "../../app/TargetEngineSelect.tsx";
import type { SendPanelPrompt } from "../../app/send-panel-prompt.ts";
import { keepPickedElement } from "../card/card-actions.ts";
import type { LiveWebviewHandle } from "../LiveWebview.tsx";
import { sectionBlueprints, sectionFromBlueprint, type GallerySection, type GalleryThemeTokens } from "./gallery-section.ts";
import { readPageSections, type PageSections } from "./read-page-sections.ts";
import { buildResponsivePictureSnippet } from "./responsive-picture.ts";

interface SectionGalleryProps {
  cwd: string;
  view: RefObject<LiveWebviewHandle | null>;
  onSendPrompt: SendPanelPrompt;
  onStatus: (text: string) => void;
}

/** The parts of the page in the page's own look. What the owner chooses here, his next words are about. */
export function SectionGallery({ cwd, view, onSendPrompt, onStatus }: SectionGalleryProps) {
  // Null until the first reading, and until then only the button shows. Planned sections are kept
  // in here too, so reading the page again drops them.
  const [read, setRead] = useState<PageSections | null>(null);
  // An id that isn't in the list, such as "", leaves nothing chosen and hides the buttons for a
  // chosen section.
  const [chosenId, setChosenId] = useState("");

  async function load() {
    // Falsy without an open page; the sections read before then stay on show.
    const sections = view.current && (await readPageSections(view.current, cwd, appAtlas.getState().index));
    if (sections) {
      setRead(sections);
      // Another section may stand in its place now.
      setChosenId("");
      if (sections.sections.length === 0) onStatus("The page shows no sections so far. Read it again once it has loaded.");
    } else onStatus("Open a page of your app, and its sections stand here.");
  }

  // Serves a click on a tile as well as a blueprint just added. The section comes in whole because
  // one added a moment ago can't be found in this render's state yet.
  function choose(section: GallerySection, theme: GalleryThemeTokens) {
    setChosenId(section.id);
    const { sourceFile, sourceLine, headline, title } = section;
    const nodeId = placeOf(section);
    const url = view.current?.getURL() ?? "";
    // An address that can't be parsed, like the "" without a view, counts as the root path.
    const route = URL.parse(url)?.pathname ?? "/";
    // Without a place the selector may fit several sections, so headline and title have to tell
    // which one is meant.
    const selector = nodeId ? `[data-quendrel-source="${nodeId}"]` : "section";
    // Done for planned sections too, hence before the return below. Node, file and line are left
    // out altogether where the place isn't known.
    visualTaskDispatcher.recordVisualSelection({
      updatedAt: Date.now(),
      route, url, selector,
      ...(nodeId && { nodeId, filePath: sourceFile, line: sourceLine }),
      tagName: "section",
      textSnippet: headline,
      sectionTitle: title,
      themeGuideTokens: [`surface:${theme.surfaceHex}`, `accent:${theme.accentHex}`, `radius:${theme.radiusPx}px`, `fontScale:${theme.fontScale}`],
    });
    // One that is only planned has its own button, and nothing picked before belongs to it.
    if (section.isNew) return patchActiveVisualCard({ pickedElement: null });
    const found = resolvePickedElement({ route, selector, tagName: "section", textSnippet: headline || title, dataVyraSource: nodeId, candidateWorkspaceFiles: [] });
    // Where no source place tells the component, the section's title becomes its name. The status
    // shows the line that keepPickedElement gives back.
    onStatus(keepPickedElement(nodeId ? found : { ...found, componentName: title }));
    focusComposer();
  }

  // An empty sourceFile takes the file out of both the instruction and the list of files, and the
  // text then speaks of the page alone.
  async function build({ title, headline, subcopy, sourceFile }: GallerySection) {
    // He may turn to another chat before it is sent.
    const sessionId = getCurrentChatSessionId();
    const { sentTo } = await visualTaskDispatcher.dispatchVisualTask({
      cwd,
      instruction: `Add a section "${title}" to the page${sourceFile && `, in ${sourceFile}`}. ${headline}. ${subcopy}`,
      sectionTitle: title,
      files: sourceFile ? [sourceFile] : [],
      // Called with the finished prompt when the task goes through the chat. The short sentence
      // travels beside it as the owner's words, and sessionId ties it to the chat noted above.
      onNativeDispatch: (prompt) => void onSendPrompt(prompt, { ownersWords: `Add a section "${title}" to the page.`, label: `Add a section “${title}”`, sessionId, isAboutWholeProject: true }),
    });
    if (sentTo) onStatus(`${sentTo} has the task.`);
  }

  // Stands alone before the first reading and at the head of the row afterwards.
  const button = <Button size="small" icon={RefreshCw} onClick={load}>{read ? "Read the page again" : "Show the page's sections"}</Button>;
  if (!read) return button;
  const { sections, theme } = read;
  const chosen = sections.find(({ id }) => id === chosenId);
  return (
    <div className="flex flex-col gap-2">
      <div className="flex flex-wrap gap-2">
        {button}
        <Menu
          trigger={<Button size="small" icon={Plus}>New section</Button>}
          entries={sectionBlueprints.map((blueprint) => ({
            label: blueprint.title,
            onSelect: () => {
              // The present count makes the number in the slug: with four sections on show, Hero
              // becomes hero-5.
              const planned = sectionFromBlueprint(blueprint, sections.length);
              // A page that isn't made of such files has another place for it.
              const section = sections.some(({ sourceFile }) => sourceFile.endsWith(".tsx")) ? planned : { ...planned, sourceFile: "", sourceLine: 0 };
              // Goes to the end of the list and keeps the theme that was read, so the planned tile
              // looks like its neighbours.
              setRead({ theme, sections: [...sections, section] });
              choose(section, theme);
            },
          }))}
        />
        {chosen?.isNew && (
          <>
            <Button size="small" kind="primary" icon={Hammer} onClick={() => build(chosen)}>Build it</Button>
            <TargetEngineSelect />
          </>
        )}
        {chosen?.image?.src && (
          <Button
            size="small"
            icon={Code}
            onClick={() => void copyText(buildResponsivePictureSnippet(chosen.image ?? { src: "", alt: "" }).pictureSnippet).then(() => {
              // Said only once the copying has gone through.
              onStatus("Copied the markup for all widths. Its files have yet to be made.");
            }, () => {})}
          >
            Copy its picture for all widths
          </Button>
        )}
      </div>
      <ul aria-label="Sections of the page" className="grid grid-cols-[repeat(auto-fill,minmax(13rem,1fr))] gap-2">
        {sections.map((section) => <SectionTile key={section.id} section={section} theme={theme} isChosen={section.id === chosenId} onChoose={() => choose(section, theme)} />)}
      </ul>
    </div>
  );
}

/**
 * Painted on the page's card colour, so the text colours are worked out against that colour and
 * not taken from this app's own look.
 */
function SectionTile({ section, theme, isChosen, onChoose }: { section: GallerySection; theme: GalleryThemeTokens; isChosen: boolean; onChoose: () => void }) {
  const { id, scope, headline, title, subcopy } = section;
  // When empty, both the source attribute and the line at the foot of the tile are left out.
  const place = placeOf(section);
  // Whatever else the scope says counts as local to the page.
  const isShared = scope === "shared_global";
  // A blur of 0 sets no filter at all. A fontScale of 1.25 gives 13 * 1.25 = 16.25, rounded to 16
  // pixels.
  const { cardHex, accentHex, radiusPx, glassBlurPx, fontScale } = theme;
  return (
    <li>
      <button
        type="button"
        aria-pressed={isChosen}
        onClick={onChoose}
        data-tone={isShared ? "waiting" : "running"}
        data-quendrel-source={place || undefined}
        data-vyra-node-id={id}
        style={{ background: cardHex, borderRadius: radiusPx, backdropFilter: glassBlurPx ? `blur(${glassBlurPx}px)` : undefined, fontSize: Math.round(13 * fontScale) }}
        className={classes("flex h-full w-full flex-col items-start gap-1 border border-tone p-3 text-left", isChosen && "ring-2 ring-accent")}
      >
        <span className="rounded-full bg-tone px-1.5 text-[10px] font-semibold text-window">{isShared ? "ORANGE · SHARED GLOBAL" : "BLUE · PAGE LOCAL"}</span>
        <span style={{ color: readableOn(cardHex, accentHex) }} className="font-semibold wrap-anywhere">{headline || title}</span>
        <span style={{ color: textOn(cardHex) }} className="line-clamp-3 opacity-70">{subcopy}</span>
        {place && <span style={{ color: textOn(cardHex) }} className="max-w-full truncate font-mono text-[10px] opacity-60">{place}</span>}
      </button>
    </li>
  );
}

/** "" where the page doesn't tell. */
function placeOf({ sourceFile, sourceLine }: GallerySection): string {
  // Hero.tsx and 12 give Hero.tsx:12. An empty file stays "" whatever the line is, so callers can
  // simply test the result for truth.
  return sourceFile && `${sourceFile}:${sourceLine}`;
}

function textOn(hex: string): string {
  // Black on light grounds, white on dark ones: #14283c has a lightness of 36 and so gets white.
  return lightOf(hex) > 140 ? "#000000" : "#ffffff";
}

/** The colour of a page's buttons may be that of its sections, too. */
function readableOn(hex: string, color: string): string {
  // Keeps the colour only if it stands out by more than 70. On #14283c (36) the colour #1e2939
  // (39.3) differs by 3.3, so the text turns white instead.
  return Math.abs(lightOf(hex) - lightOf(color)) > 70 ? color : textOn(hex);
}

/** From 0 to 255. */
function lightOf(hex: string): number {
  // Expects # and six digits: the starts 1, 3 and 5 skip the sign and take two digits for each
  // channel.
  const [red = 0, green = 0, blue = 0] = [1, 3, 5].map((start) => Number.parseInt(hex.slice(start, start + 2), 16));
  // The weights add up to 1, so white comes to 255. For #14283c it is 20 * 0.3 + 40 * 0.6 + 60 *
  // 0.1 = 36.
  return red * 0.3 + green * 0.6 + blue * 0.1;
}
