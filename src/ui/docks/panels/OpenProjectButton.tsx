import { frameLayout } from "../../frame/frame-layout.ts";
import { Button } from "../../kit/controls/Button.tsx";

/** For a panel that shows nothing without a project. */
export function OpenProjectButton() {
  return <Button kind="primary" onClick={() => frameLayout.showProjects(true)}>Open a project</Button>;
}
