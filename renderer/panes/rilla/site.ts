/** The calls to the notes site. Each fails with a text for the user. */
import type { NotesStatus } from "../../../bridge/records/work.ts";
import { stringOf } from "../../../main/common/loose-values.ts";
import { tavri } from "../../bridge.ts";
import {
  checkinFromServer,
  forumTopicFromServer,
  leaveFromServer,
  noteFromServer,
  postFromServer,
  profileFromServer,
  rowsOf,
  tasksFromBoard,
} from "./records.ts";

export function rillaBridge() {
  const bridge = tavri()?.rilla;
  if (!bridge) throw new Error("Chưa có cầu nối Fennik ở tiến trình chính (window.tavri.rilla).");
  return bridge;
}

/** The site no longer takes the stored key. */
export class KeyRefused extends Error {}

let joining: Promise<NotesStatus> | undefined;
let joins = 0;
/** Whose key the calls go with. */
let user: string | undefined;

/** Takes note of who the calls are made for. */
export function enteredAs(status: NotesStatus): NotesStatus {
  user = status.connected ? status.user : undefined;
  return status;
}

/** Enters the site with the application's sign-in. One at a time: the next one makes the key of the last worthless. */
export function join(): Promise<NotesStatus> {
  joining ??= enter().finally(() => {
    joining = undefined;
    joins++;
  });
  return joining;
}

async function enter(): Promise<NotesStatus> {
  const reply = await rillaBridge().vaoBangPhien();
  if ("error" in reply) throw new KeyRefused(reply.error);
  return enteredAs(reply);
}

/**
 * The user may have entered the site on another computer meanwhile: then this one gets a new key, too. Nothing is sent
 * again for somebody else, who may have signed in by then.
 */
export async function callRilla(
  method: string,
  args: Record<string, unknown> = {},
): Promise<unknown> {
  const [joinsBefore, userBefore] = [joins, user];
  return ask(method, args).catch(async failure => {
    if (!(failure instanceof KeyRefused)) throw failure;
    if (joins === joinsBefore) await join();
    if (user !== userBefore) throw failure;
    return ask(method, args);
  });
}

async function ask(method: string, args: Record<string, unknown>): Promise<unknown> {
  const reply = await rillaBridge().call({ method, args, http: "POST" });
  if (reply.ok) return reply.data;
  throw reply.status === 401 || reply.status === 403
    ? new KeyRefused(reply.error)
    : new Error(reply.error);
}

const callRows = (method: string, args: Record<string, unknown> = {}) =>
  callRilla(method, args).then(rowsOf);

async function loadNotes() {
  const lists = await Promise.all(
    [0, 1].map(archived => callRows("rilla.api.notes.search", { archived })),
  );
  return lists.flat().map(noteFromServer);
}

/** The note as the site holds it now. */
export const loadNote = async (name: string) =>
  (await loadNotes()).find(note => note.name === name);

export type RillaData = typeof noData;
export const noData = {
  ...profileFromServer({}, []),
  notes: [].map(noteFromServer),
  tasks: tasksFromBoard({}),
  checkin: checkinFromServer({}),
  leaveTypes: [] as string[],
  leaveApplications: [].map(leaveFromServer),
};

export const loadLeave = async () =>
  (await callRows("rilla.api.leave.my_applications", { limit: 20 })).map(leaveFromServer);

/** All that the screens show, in two waits. A site without leave or a user search still loads. */
export async function loadAll(): Promise<RillaData> {
  const [me, notes, board, today] = await Promise.all([
    callRilla("rilla.api.me.me"),
    loadNotes(),
    callRilla("rilla.api.tasks.board", { scope: "mine" }),
    callRilla("rilla.api.checkin.today"),
  ]);
  const [types, leaveApplications, users] = await Promise.all([
    callRows("rilla.api.leave.types").catch(() => []),
    loadLeave().catch(() => []),
    callRows("rilla.api.users.search", { query: "", limit: 50 }).catch(() => []),
  ]);
  return {
    ...profileFromServer(me, users),
    notes,
    tasks: tasksFromBoard(board),
    checkin: checkinFromServer(today),
    leaveTypes: types.map(({ name }) => stringOf(name)),
    leaveApplications,
  };
}

/** A group's name, or null for the whole organisation. */
export type Channel = string | null;
const channelArgs = (group: Channel) => ({
  channel_type: group === null ? "Organization" : "Group",
  group,
});

export const loadMessages = async (channel: Channel) =>
  (await callRows("rilla.api.messages.list_messages", channelArgs(channel))).map(postFromServer);
export const sendMessage = (channel: Channel, content: string) =>
  callRilla("rilla.api.messages.send", { ...channelArgs(channel), content });

export const loadForumTopics = async (group: Channel) =>
  (await callRows("rilla.api.forum.list_topics", { group })).map(forumTopicFromServer);
export const createForumTopic = (group: Channel, title: string, content: string) =>
  callRilla("rilla.api.forum.create_topic", { group, title, content });
export const loadForumPosts = async (topic: string) =>
  (await callRows("rilla.api.forum.list_posts", { topic })).map(postFromServer);
export const replyForumTopic = (topic: string, content: string) =>
  callRilla("rilla.api.forum.reply", { topic, content });
