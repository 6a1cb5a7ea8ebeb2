/*
 * Keeps the messages and the forum topics of an organisation. Reading and writing pass the same
 * gate: what has no group is open to the whole organisation, and what has one only to its members.
 * For messages the kind of channel must also agree with the group; for posts the group is taken
 * from the topic itself, so the caller does not name it. New entries are appended, which the order
 * of the lists relies on.
 */
import { z } from "zod";
import { type Caller, forbidden, invalid, named, reads, words, writes } from "../method.ts";
import { newName, newPost } from "../records.ts";

const group = z.string().nullable();
const channel = { channel_type: z.enum(["Organization", "Group"]), group };
const content = words(10_000);
const topic = z.string();
const latestMessages = 100;

/** Messages and the forum, of the whole organisation or of one group. Lists come newest first, replies in order. */
export const talk = {
  "rilla.api.messages.list_messages": reads(channel, (caller, args) => {
    // Checked before any message is read. Of 130 messages in the channel, the last 100 are given,
    // with the 130th first.
    const wanted = channelOf(caller, args);
    return caller.org.messages
      .filter(message => message.group === wanted)
      .slice(-latestMessages)
      .reverse()
      .map(message => ({ ...message, channel_type: args.channel_type }));
  }),
  "rilla.api.messages.send": writes({ ...channel, content }, (caller, args) => {
    // The channel is checked while the message is being put together, so a refusal leaves nothing
    // stored.
    caller.org.messages.push({
      ...newPost(caller.me.user, args.content),
      group: channelOf(caller, args),
    });
  }),

  "rilla.api.forum.list_topics": reads({ group }, (caller, { group }) => {
    admit(caller, group);
    // The topics are mapped to new objects without their posts, so the sort leaves the stored
    // order alone. Times are text that sorts like time.
    return caller.org.topics
      .filter(each => each.group === group)
      .map(({ posts, ...about }) => ({
        ...about,
        owner: posts[0]?.owner,
        creation: posts[0]?.creation,
        post_count: posts.length,
        last_activity: posts.at(-1)?.creation ?? "",
      }))
      .sort((a, b) => b.last_activity.localeCompare(a.last_activity));
  }),
  "rilla.api.forum.create_topic": writes(
    { group, title: words(140), content },
    (caller, { group, title, content }) => {
      admit(caller, group);
      caller.org.topics.push({
        name: newName(),
        title,
        group,
        posts: [newPost(caller.me.user, content)],
      });
    },
  ),
  "rilla.api.forum.list_posts": reads({ topic }, (caller, { topic }) => postsOf(caller, topic)),
  "rilla.api.forum.reply": writes({ topic, content }, (caller, { topic, content }) => {
    // postsOf gives the stored list itself, so the push changes the topic.
    postsOf(caller, topic).push(newPost(caller.me.user, content));
  }),
};

function admit({ org, me }: Caller, group: string | null): void {
  // Administrators are no exception: they have to be members too. An unknown group is a 404 from
  // `named`, not a 403.
  if (group !== null && !named(org.groups, group).members.includes(me.user))
    throw forbidden("Bạn không ở trong nhóm này.");
}

function channelOf(
  caller: Caller,
  args: { channel_type: string; group: string | null },
): string | null {
  // Refuses a "Group" without a group, and an "Organization" with one.
  if ((args.channel_type === "Group") !== (args.group !== null))
    throw invalid("Kênh không hợp lệ.");
  admit(caller, args.group);
  return args.group;
}

function postsOf(caller: Caller, name: string) {
  const { group, posts } = named(caller.org.topics, name);
  admit(caller, group);
  return posts;
}
