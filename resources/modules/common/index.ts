/**
 * What all document pages share. A page mounts a `DocumentFrame` around its document, tells `useSaving` how to write
 * it, and lists what can be done with it as commands, of which menus, toolbar, keys and forms are made. For
 * an agent it gives the frame a system prompt and a table of tools.
 */

export { baseName } from "../../../main/common/base-name.ts";
export { errorOf, type FailedReply, worded } from "../../../main/common/failures.ts";
export { type AgentDefinition, type AgentTool, agentTool } from "./agent/definition.ts";
export { pictureAddress } from "./agent/web-pictures.ts";
export { clipboardNow, keyboardBack } from "./clipboard.ts";
export { type Command, type CommandMenu, command, type Entry } from "./commands/command.ts";
export { type Field, field } from "./commands/fields.ts";
export { MenuEntries } from "./commands/menu-bar.tsx";
export { commandAtWork, startCommand, TakenBack } from "./commands/running.ts";
export { usualCommands } from "./commands/usual.ts";
export { reasonOf } from "./failures.ts";
export { titleOf } from "./file-names.ts";
export { DocumentFrame } from "./frame/frame.tsx";
export { NotOpened } from "./frame/not-opened.tsx";
export { PasswordForm } from "./frame/password-form.tsx";
export {
  comingChange,
  type SaveWay,
  type Saving,
  saveRequestFor,
  useSaving,
} from "./frame/saving.ts";
export { isForFile } from "./host.ts";
export { filled, language, say, textsOf } from "./language.ts";
export { mountPage } from "./mount.tsx";
export { failed, failedToRead, notices, type PageNotice } from "./notices.ts";
export { pickPictureFile } from "./pick-picture.ts";
export { texts as commonTexts } from "./texts.ts";
export { webAddressOf } from "./web-address.ts";
