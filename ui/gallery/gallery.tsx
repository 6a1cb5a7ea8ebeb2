/*
 * Draws a page that shows the controls of `../index.ts` in their various looks, once in the light
 * theme and once in the dark one. Each of the two galleries keeps its own state, a chosen size and
 * whether the dialog is open, and the controls are wired to it, so they can be tried and not only
 * looked at. Nothing is loaded or saved: the texts are samples, and most buttons do nothing.
 */
import { type ReactNode, useState } from "react";
import { createRoot } from "react-dom/client";
import "../controls.css";
import "./gallery.css";
import {
  Badge,
  Button,
  Checkbox,
  Dialog,
  Empty,
  Icon,
  IconButton,
  type IconName,
  icons,
  MenuButton,
  MenuItem,
  Notice,
  SearchField,
  Segments,
  Select,
  Spinner,
  Switch,
  Tabs,
  TextField,
} from "../index.ts";

/**
 * The one list behind the select, the segments, the tabs and the menu's radio items; an entry
 * added here shows in all four. Without `as const` the values would widen to plain strings, and
 * `Size` with them.
 */
const sizes = [
  { value: "s", label: "Small" },
  { value: "m", label: "Medium" },
  { value: "l", label: "Large" },
] as const;
/**
 * Comes out as "s" | "m" | "l", so the state below accepts no value that the list lacks.
 */
type Size = (typeof sizes)[number]["value"];

function Row({ title, children }: { title: string; children: ReactNode }) {
  return (
    <section>
      <h2>{title}</h2>
      <div className="gallery-row">{children}</div>
    </section>
  );
}

/** Every control once, in one theme. */
function Gallery({ theme }: { theme: "light" | "dark" }) {
  // Shared by four controls on purpose: choosing Large in the menu sets "l", and the select, the
  // segments and the tabs are handed the same value in that render.
  const [size, setSize] = useState<Size>("m");
  // The dialog is in the tree only while this is true. `Dialog` opens itself when it is mounted
  // and closes in its effect's cleanup, so Escape, a press on the backdrop and both of its buttons
  // need do no more than set this to false.
  const [dialog, setDialog] = useState(false);
  // `data-autofocus` reaches the input because `TextField` hands on the props it does not use
  // itself, and there `Dialog` finds it. The row of icons goes over the keys of `icons`, so a new
  // one shows without a change here; `Object.keys` gives plain strings, hence the cast.
  return (
    <main className="gallery" data-theme={theme} aria-label={theme}>
      <h1>{theme === "light" ? "Light" : "Dark"}</h1>
      <Row title="Buttons">
        <Button look="primary">Save</Button>
        <Button>Cancel</Button>
        <Button look="danger">Sign out</Button>
        <Button look="quiet">Forgot password?</Button>
        <Button icon="upload">Upload</Button>
        <Button small>Change</Button>
        <Button look="primary" disabled>
          Saving…
        </Button>
        <IconButton icon="gear" label="Settings" />
        <IconButton icon="close" label="Close" small />
      </Row>
      <Row title="Fields">
        <TextField label="User name" placeholder="name" hint="As on your school card." />
        <TextField
          label="Password"
          type="password"
          defaultValue="short"
          error="At least 10 characters."
        />
        <SearchField label="Search by file name…" />
        <Select label="Size" value={size} options={sizes} onChange={setSize} />
      </Row>
      <Row title="Choices">
        <Segments label="Size" value={size} options={sizes} onChange={setSize} />
        <Checkbox defaultChecked>Keep a copy</Checkbox>
        <Switch aria-label="Notifications" defaultChecked />
        <Switch aria-label="Sounds" />
      </Row>
      <Row title="Tabs">
        <Tabs label="Sizes" value={size} tabs={sizes} onChange={setSize} />
      </Row>
      <Row title="Menu and dialog">
        <MenuButton label="Sort" face={<Icon name="filter" />}>
          <MenuItem icon="upload">Upload a file</MenuItem>
          <MenuItem note=".docx">Word</MenuItem>
          <hr className="menu-separator" />
          <div className="menu-heading">Order</div>
          {sizes.map(({ value, label }) => (
            <MenuItem key={value} chosen={value === size} onClick={() => setSize(value)}>
              {label}
            </MenuItem>
          ))}
        </MenuButton>
        <Button onClick={() => setDialog(true)}>Open a dialog</Button>
        {dialog && (
          <Dialog
            title="Rename the file"
            lead="The new name shows everywhere at once."
            onClose={() => setDialog(false)}
            actions={
              <>
                <Button onClick={() => setDialog(false)}>Cancel</Button>
                <Button look="primary" onClick={() => setDialog(false)}>
                  Rename
                </Button>
              </>
            }
          >
            <TextField label="Name" data-autofocus defaultValue="Lesson plan" />
          </Dialog>
        )}
      </Row>
      <Row title="What is going on">
        <Badge>12</Badge>
        <Badge tone="accent">New</Badge>
        <Badge tone="success">Handed in</Badge>
        <Badge tone="warning">Late</Badge>
        <Badge tone="danger">Failed</Badge>
        <Spinner label="Loading" />
        <Notice>Your session ran out. Sign in again.</Notice>
        <Notice tone="success">The password has been changed.</Notice>
        <Notice tone="warning" action={<Button small>Add one</Button>}>
          There is no e-mail address yet.
        </Notice>
        <Notice tone="danger">The file could not be saved: the disk is full.</Notice>
      </Row>
      <Empty icon="folder" title="No files yet" action={<Button icon="plus">New file</Button>}>
        Files you open show here.
      </Empty>
      <Row title="Icons">
        <span className="gallery-row gallery-icons">
          {(Object.keys(icons) as IconName[]).map(name => (
            <span key={name} title={name}>
              <Icon name={name} />
            </span>
          ))}
        </span>
      </Row>
    </main>
  );
}

const root = document.getElementById("root");
// On a page without that element nothing is drawn and no error is thrown.
if (root) {
  createRoot(root).render(
    <>
      <Gallery theme="light" />
      <Gallery theme="dark" />
    </>,
  );
}
