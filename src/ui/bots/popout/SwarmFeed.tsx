/*
 * Keeps a live list of the messages bots post to each other and draws it. The hook starts from
 * what the bus already holds, reads it again after a refresh, and then adds messages as broadcasts
 * bring them in; the feed just renders the list it is given.
 */
import { useEffect, useState } from "react";
import { listSwarmMessages, refreshSwarmBoard } from "#agent/browser/swarm-bus.ts";
import { longestSwarmBoard, type SwarmMessage } from "#common/operations/shared-memory-operations.ts";
import { onBroadcast } from "#platform/windows/broadcast.ts";
import { shortMoment } from "../../kit/dates.ts";

/** A new board begins with two samples, which no bot has written. */
function botsMessages(): SwarmMessage[] {
  return listSwarmMessages().filter(({ id }) => !id.startsWith("init_"));
}

/** What the bots have told each other, newest first. */
export function useSwarmMessages(): readonly SwarmMessage[] {
  const [messages, setMessages] = useState(botsMessages);
  // The subscription is made without waiting for the refresh, and its return value ends it on
  // unmount.
  useEffect(() => {
    void refreshSwarmBoard().then(() => setMessages(botsMessages));
    return onBroadcast("vyra_swarm_bus", (signal) => {
      // Other signals on the same channel are passed over.
      if (signal.type !== "swarm:bridge-message") return;
      const { payload } = signal;
      // A message whose id is already listed moves to the front instead of standing there twice,
      // which also keeps the list's keys unique. Beyond the board's greatest length, the last
      // entries drop off.
      setMessages((earlier) => [payload, ...earlier.filter(({ id }) => id !== payload.id)].slice(0, longestSwarmBoard));
    });
  }, []);
  return messages;
}

export function SwarmFeed({ messages }: { messages: readonly SwarmMessage[] }) {
  if (messages.length === 0) return <p className="p-3 text-soft">What the bots tell each other stands here.</p>;
  return (
    <ul className="flex flex-col gap-2 p-3">
      {messages.map(({ id, fromAgent, toAgent, content, timestamp }) => (
        <li key={id}>
          <p className="flex gap-2 text-label text-soft">
            <span className="min-w-0 flex-1 truncate">{fromAgent} → {toAgent}</span>
            <time dateTime={new Date(timestamp).toISOString()}>{shortMoment(timestamp)}</time>
          </p>
          <p dir="auto" className="line-clamp-3 break-words">{content}</p>
        </li>
      ))}
    </ul>
  );
}
