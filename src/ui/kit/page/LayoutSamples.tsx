/*
 * Shows the parts that arrange a page: cards, banners, panels and tabs. The samples without state
 * stand directly in the main component. The panel and tabs samples need state, so each is a
 * component of its own, and dragging a width or changing a tab renders only that one. The buttons
 * inside cards and banners have no handlers and are there for their looks.
 */
import { FileText, Inbox, ListChecks, RefreshCw, ScrollText } from "lucide-react";
import { useState } from "react";
import { Button } from "../controls/Button.tsx";
import { IconButton } from "../controls/IconButton.tsx";
import { Banner } from "../layout/Banner.tsx";
import { Card } from "../layout/Card.tsx";
import { EmptyState } from "../layout/EmptyState.tsx";
import { Panel } from "../layout/Panel.tsx";
import { PaneStrip } from "../layout/PaneStrip.tsx";
import { StatusLine } from "../layout/StatusLine.tsx";
import { Tabs } from "../layout/Tabs.tsx";
import { Pill } from "../signs/Pill.tsx";
import { ProgressBar } from "../signs/ProgressBar.tsx";
import { Sample } from "./Sample.tsx";

/**
 * The progress bar takes a share from 0 to 1, so "3 of 8" is passed as 3 / 8, which is 0.375. The
 * figure and the bar are written separately and have to be changed together. The last card has no
 * tone, to show the plain look beside the others.
 */
export function LayoutSamples() {
  return (
    <>
      <Sample name="Card" file="layout/Card.tsx" use="One thing with its state and what can be done about it.">
        <Card
          tone="waiting"
          title="Send the order to the supplier?"
          aside={<Pill tone="waiting">Waits for you</Pill>}
          buttons={
            <>
              <Button>Not now</Button>
              <Button kind="primary">Send order</Button>
            </>
          }
        >
          12 boxes of paper, 84.60 €. The supplier confirms by mail.
        </Card>
        <div className="grid gap-3 tablet:grid-cols-2">
          <Card tone="running" title="Checking the shop" aside={<span className="text-soft tabular-nums">3 of 8</span>}>
            <div className="pt-2">
              <ProgressBar label="Checking the shop" value={3 / 8} />
            </div>
          </Card>
          <Card tone="done" title="Backup finished">
            1,204 files, 38 MB.
          </Card>
          <Card tone="failed" title="The mail server refused the password" buttons={<Button>Enter it again</Button>}>
            Nothing was sent.
          </Card>
          <Card title="Weekly review" buttons={<Button>Open</Button>}>
            Every Friday at 16:00.
          </Card>
        </div>
      </Sample>
      <Sample name="Banner" file="layout/Banner.tsx" use="One line above a pane's content, for as long as it holds.">
        <div className="overflow-hidden rounded-control border border-line">
          <Banner tone="failed" action={<Button size="small">Reconnect</Button>}>
            The host does not answer.
          </Banner>
          <Banner tone="waiting" onDismiss={() => {}}>
            A new version is ready. It starts with the next window.
          </Banner>
          <Banner tone="running">Your phone is looking at this screen.</Banner>
        </div>
      </Sample>
      <Sample name="Panel" file="layout/Panel.tsx" use="Fills a pane: title row, one status line, content that scrolls. Empty places say what to do next.">
        <PanelSample />
      </Sample>
      <Sample name="Tabs" file="layout/Tabs.tsx" use="Several contents in one place. The arrow keys move between them.">
        <TabsSample />
      </Sample>
    </>
  );
}

/**
 * Two panels side by side with a strip between them that sets the width of the left one. The right
 * one takes what is left. The outer box has a fixed height, which gives the panels something to
 * fill and the five cards a reason to scroll.
 */
function PanelSample() {
  // In pixels, since React adds px to a plain number in a style. It goes to the strip as size and
  // comes back through onResize, so this state is the one place that holds it. The start of 240
  // lies within the strip's 160 to 420.
  const [width, setWidth] = useState(240);
  // The card's place in the list gives its tone and its steps: the first is done with 2 steps, the
  // second running with 3, and the rest neutral with 4, 5 and 6. shrink-0 keeps the left side at
  // its set width, and min-w-0 lets the right side get narrower than its content.
  return (
    <div className="flex h-72 overflow-hidden rounded-control border border-line">
      <div style={{ width }} className="min-w-0 shrink-0">
        <Panel
          title="Plans"
          actions={<IconButton icon={RefreshCw} label="Read again" />}
          status={
            <StatusLine tone="running" figures="2 of 5">
              Reviewing the checkout
            </StatusLine>
          }
        >
          {["Checkout", "Mail templates", "Search", "Orders", "Prices"].map((title, index) => (
            <Card key={title} title={title} tone={index < 1 ? "done" : index < 2 ? "running" : "neutral"}>
              {index + 2} steps
            </Card>
          ))}
        </Panel>
      </div>
      <PaneStrip label="Width of the plans" grows="right" size={width} min={160} max={420} onResize={setWidth} />
      <div className="min-w-0 flex-1">
        <Panel title="Reviews">
          <EmptyState icon={Inbox} action={<Button>Ask for a review</Button>}>
            Reviews of your plans appear here.
          </EmptyState>
        </Panel>
      </div>
    </div>
  );
}

/**
 * The ids also form the type of the current tab, which "as const" keeps as literals. The log has
 * no count, to show a tab without a figure.
 */
const tabs = [
  { id: "steps", label: "Steps", icon: ListChecks, count: 8 },
  { id: "files", label: "Files", icon: FileText, count: 3 },
  { id: "log", label: "Log", icon: ScrollText },
] as const;

/**
 * There is one paragraph for all tabs, not one for each. It puts the current id into its text, so
 * "files" reads "The files of the plan."
 */
function TabsSample() {
  // The start has to be one of the ids above, and the type sees to that.
  const [current, setCurrent] = useState<(typeof tabs)[number]["id"]>("steps");
  return (
    <div className="h-28 overflow-hidden rounded-control border border-line bg-pane">
      <Tabs label="Parts of the plan" tabs={tabs} current={current} onChange={setCurrent}>
        <p className="p-3 text-soft">The {current} of the plan.</p>
      </Tabs>
    </div>
  );
}
