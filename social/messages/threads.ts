/** A message between two drivers. One's own phone is named by its device id, everybody else by their public id. */
export interface DirectMessage {
  messageId?: string;
  senderId: string;
  senderLabel?: string;
  receiverId: string;
  receiverLabel?: string;
  body: string;
  /** Time in ms, or a date text. */
  createdAt?: number | string;
  read?: boolean;
}

export interface Thread {
  otherId: string;
  name: string;
  /** Oldest first. */
  messages: DirectMessage[];
  unread: number;
}

const timeOf = ({ createdAt }: DirectMessage) => new Date(createdAt ?? 0).getTime() || 0;

/** The conversations in a list of messages, the one that began first at the top. */
export function threadsOf(messages: DirectMessage[], myId: string, myIds: string[] = [myId]): Thread[] {
  const threads = new Map<string, Thread>();
  for (const message of [...messages].sort((a, b) => timeOf(a) - timeOf(b))) {
    const isMine = myIds.includes(String(message.senderId));
    const otherId = isMine ? message.receiverId : message.senderId;
    const name = (isMine ? message.receiverLabel : message.senderLabel) || 'Driver';
    const thread = threads.get(otherId) ?? { otherId, name, messages: [], unread: 0 };
    threads.set(otherId, thread);
    thread.messages.push(message);
    if (message.read !== true && message.receiverId === myId) thread.unread++;
  }
  return [...threads.values()];
}

/** The key of a conversation, the same from both sides. */
export const threadKey = (myId: string, otherId: string): string => [myId, otherId].sort().join('__');
