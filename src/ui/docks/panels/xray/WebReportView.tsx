/*
 * Shows what the last scan found in a web page: its look, the data it keeps, its requests and its
 * routes. The scan button starts the work in the shared view module, and the result comes back
 * through the state this view subscribes to. Until there is a result only an invitation with that
 * button shows. Afterwards, sections with empty lists are left out, apart from the look, which
 * stays.
 */
import { ChevronRight, Globe, ScanSearch } from "lucide-react";
import { shownAddress } from "#common/net/shown-address.ts";
import type { ApiExchange, WebInspection } from "#common/operations/xray-operations.ts";
import { Button } from "../../../kit/controls/Button.tsx";
import { CopyButton } from "../../../kit/controls/CopyButton.tsx";
import { useServiceState } from "../../../kit/hooks/use-service-state.ts";
import { EmptyState } from "../../../kit/layout/EmptyState.tsx";
import { DataModel } from "./DataModel.tsx";
import { NameList, ReportSection } from "./ReportSection.tsx";
import { scanWebPage, xrayView } from "./xray-view.ts";

/** What the page in the docked browser is made of. */
export function WebReportView() {
  const { web, isScanning } = useServiceState(xrayView);
  // Made once for both the empty view and the header. It is the main button until there is a
  // report, then steps back to a secondary one.
  const scanButton = (
    <Button kind={web ? "secondary" : "primary"} icon={ScanSearch} isBusy={isScanning} onClick={() => void scanWebPage()}>Scan the page</Button>
  );
  // Everything below relies on this return, as it reads the report without further checks.
  if (!web) return <EmptyState icon={Globe} action={scanButton}>Open a website in the browser, and see here what it is made of.</EmptyState>;
  // The page's address has to be a full one, since new URL throws on anything else and would take
  // the whole view down. The second line names the frameworks, or the path where none was found. A
  // request is keyed by method, path pattern and status together, so one path that answered 200
  // and then 404 gets two rows.
  return (
    <>
      <header className="flex items-center gap-2">
        <div className="min-w-0 flex-1">
          <h2 className="truncate text-title font-semibold">{shownAddress(new URL(web.pageUrl).host)}</h2>
          <p className="truncate text-soft" title={web.pageUrl}>{web.frameworks.length > 0 ? `Made with ${web.frameworks.join(", ")}` : new URL(web.pageUrl).pathname}</p>
        </div>
        <CopyButton label="Copy as a specification" getText={() => web.cleanRoomSpecMarkdown} />
        {scanButton}
      </header>
      <Look tokens={web.designTokens} />
      {web.erd.entities.length > 0 && (
        <ReportSection title="Data" hint="What the site keeps. You see the names of the fields, never what stands in them.">
          <DataModel entities={web.erd.entities} />
        </ReportSection>
      )}
      {web.apiExchanges.length > 0 && (
        <ReportSection title="Requests" hint="What the page asks its server for.">
          <ul className="flex flex-col">
            {web.apiExchanges.map((exchange) => <Exchange key={`${exchange.method} ${exchange.pathPattern} ${exchange.statusCode}`} exchange={exchange} />)}
          </ul>
        </ReportSection>
      )}
      {web.discoveredRoutes.length > 0 && (
        <ReportSection title="Pages"><NameList names={web.discoveredRoutes} /></ReportSection>
      )}
    </>
  );
}

/**
 * The colours, fonts and sizes are strings found on the page and are shown as they are.
 */
function Look({ tokens: { colors, fonts, fontSizes } }: { tokens: WebInspection["designTokens"] }) {
  // Each colour is written out under its swatch, so one that the browser can't paint can still be
  // read. Colours are keyed by their text, so the list mustn't repeat one.
  return (
    <ReportSection title="Look">
      <ul className="grid grid-cols-[repeat(auto-fill,minmax(84px,1fr))] gap-2">
        {colors.map((color) => (
          <li key={color} className="min-w-0">
            {/* No other property: the page might name a picture instead of a colour. */}
            <span aria-hidden className="block h-8 rounded-control border border-line-strong" style={{ backgroundColor: color }} />
            <span className="block truncate pt-0.5 font-mono text-label text-soft" title={color}>{color}</span>
          </li>
        ))}
      </ul>
      {fonts.length > 0 && <p><span className="text-soft">Fonts:</span> {fonts.join(", ")}</p>}
      {fontSizes.length > 0 && <p><span className="text-soft">Sizes of text:</span> {fontSizes.join(", ")}</p>}
    </ReportSection>
  );
}

/**
 * One request as a row that opens. The details element keeps track of being open by itself, so no
 * state is needed here.
 */
function Exchange({ exchange }: { exchange: ApiExchange }) {
  // Either side's fields can be missing, and the empty objects let the key listing below treat
  // that like a side without fields.
  const { method, pathPattern, statusCode, requestFields = {}, responseFields = {} } = exchange;
  // Takes the names of the fields alone, so what they map to isn't shown.
  const [sent, received] = [Object.keys(requestFields), Object.keys(responseFields)];
  // A status of 400 or more takes the failed colour: 302 stays soft, 404 and 500 stand out. The
  // note that nothing is known appears only if both sides are empty; with one side filled, the
  // other is just left out.
  return (
    <li className="border-b border-line last:border-0">
      <details className="group/exchange">
        <summary className="flex min-h-control cursor-pointer list-none items-center gap-1.5 rounded-control select-none hover:bg-raised [&::-webkit-details-marker]:hidden">
          <ChevronRight aria-hidden className="size-3.5 shrink-0 text-soft transition-transform group-open/exchange:rotate-90" />
          <span className="w-11 shrink-0 font-mono text-label text-soft">{method}</span>
          <span className="min-w-0 flex-1 truncate font-mono text-code" title={pathPattern}>{pathPattern}</span>
          <span className={statusCode < 400 ? "text-label text-soft tabular-nums" : "text-label text-failed tabular-nums"}>{statusCode}</span>
        </summary>
        <div className="flex flex-col gap-1 pb-2 pl-5">
          {sent.length > 0 && <p><span className="text-soft">Sends:</span> {sent.join(", ")}</p>}
          {received.length > 0 && <p><span className="text-soft">Gets:</span> {received.join(", ")}</p>}
          {sent.length + received.length === 0 && <p className="text-soft">What went to and fro is not known. Scan while the page loads it.</p>}
        </div>
      </details>
    </li>
  );
}
