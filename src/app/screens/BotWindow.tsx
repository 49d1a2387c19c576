import { BotPopoutWorkspace } from "#ui/bots/popout/BotPopoutWorkspace.tsx";
import { QuestionCards, TaskNotices } from "./ChatNotices.tsx";
import { ProjectsWindow } from "./ProjectsWindow.tsx";

/** One bot in a window of its own, with what waits there for the owner. */
export function BotWindow({ botId }: { botId: string }) {
  return (
    <>
      <BotPopoutWorkspace botId={botId} notices={<TaskNotices />} questions={<QuestionCards />} />
      <ProjectsWindow />
    </>
  );
}
