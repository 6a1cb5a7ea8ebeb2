/*
 * Asks under which name and where to save, and hands the answer to `onSave` as a `SaveWay`;
 * nothing is written here. `SaveDialog` holds the name, the chosen place and the trail of opened
 * Drive folders. `DriveFolders` stands there only while Drive is chosen: it lists the last folder
 * of the trail and gives a new trail back through `onGo`. So the folder on view is the one the
 * file goes to.
 */
import { useEffect, useState } from "react";
import type { SaveFolderListing } from "../../../../bridge/records/document-page.ts";
import { isFileName } from "../../../../ui/file-names.ts";
import { Button, Dialog, Icon, type IconName, TextField } from "../../../../ui/index.ts";
import { host } from "../host.ts";
import { texts } from "../texts.ts";
import type { SaveWay } from "./saving.ts";

type Place = "documents" | "desktop" | "downloads" | "drive";

const places: readonly { place: Place; icon: IconName }[] = [
  { place: "documents", icon: "file" },
  { place: "desktop", icon: "grid" },
  { place: "downloads", icon: "download" },
  { place: "drive", icon: "folder" },
];

/** Asks for a name and a place: a usual folder of this computer, a folder on Drive, or any other by the system's dialog. */
export function SaveDialog({
  title,
  extension,
  onClose,
  onSave,
}: {
  title: string;
  extension: string;
  onClose: () => void;
  onSave: (way: SaveWay) => void;
}) {
  const [name, setName] = useState(title);
  const [place, setPlace] = useState<Place>("documents");
  // Undefined until the host answers. Drive cannot be chosen then, but only a plain false shows
  // the note that it is offline.
  const [driveReady, setDriveReady] = useState<boolean>();
  // From the top of Drive down to the open folder. Held here and not in `DriveFolders`, so that it
  // outlives a switch to another place and back.
  const [trail, setTrail] = useState<readonly { id: string; ten: string }[]>([]);
  useEffect(() => {
    host.places.drive().then(({ driveSan }) => setDriveReady(driveSan));
  }, []);

  const isValid = isFileName(name);
  // With "Plan" as name, "docx" as extension, Drive chosen and an empty trail, this gives the file
  // name "Plan.docx" and null for `thuMucId`, the top of Drive.
  const save = () => {
    const thuMucId = trail.at(-1)?.id ?? null;
    const target =
      place === "drive"
        ? ({ loai: "drive", thuMucId } as const)
        : ({ loai: "may", may: place } as const);
    onSave({ to: "place", place: target, fileName: `${name.trim()}.${extension}` });
  };
  return (
    <Dialog
      title={texts.saveTo}
      onClose={onClose}
      className="save-dialog"
      actions={
        <>
          <Button look="quiet" onClick={() => onSave({ to: "dialog" })}>
            {texts.elsewhere}
          </Button>
          <Button onClick={onClose}>{texts.cancel}</Button>
          <Button look="primary" disabled={!isValid} onClick={save}>
            {texts.save}
          </Button>
        </>
      }
    >
      <form
        onSubmit={event => {
          event.preventDefault();
          // Enter in the name field comes here without the dialog's save button, whose `disabled`
          // therefore does not help: the name is checked again.
          if (isValid) save();
        }}
      >
        <TextField
          label={texts.fileName}
          value={name}
          data-autofocus
          error={!isValid && name ? texts.badName : undefined}
          onChange={event => setName(event.target.value)}
        />
      </form>
      <fieldset className="places">
        <legend className="field-label">{texts.place}</legend>
        {places.map(({ place: value, icon }) => (
          <label key={value} className="place">
            <input
              type="radio"
              name="place"
              checked={place === value}
              disabled={value === "drive" && !driveReady}
              onChange={() => setPlace(value)}
            />
            <Icon name={icon} size={18} />
            {texts[value]}
            {value === "drive" && driveReady === false && (
              <span className="place-note">{texts.driveOffline}</span>
            )}
          </label>
        ))}
      </fieldset>
      {place === "drive" && <DriveFolders trail={trail} onGo={setTrail} />}
    </Dialog>
  );
}

type Trail = readonly { id: string; ten: string }[];

function DriveFolders({ trail, onGo }: { trail: Trail; onGo: (trail: Trail) => void }) {
  const [listing, setListing] = useState<SaveFolderListing>();
  const folder = trail.at(-1)?.id ?? null;
  useEffect(() => {
    // Belongs to this run of the effect alone. When the user goes on to another folder before the
    // answer, the cleanup sets it to false and the late listing is dropped.
    let current = true;
    setListing(undefined);
    host.places.browse({ tab: "kho", thuMucId: folder }).then(found => {
      if (current) setListing(found);
    });
    return () => {
      current = false;
    };
  }, [folder]);

  // Empty while loading, after a failure and when there are only files; the note below the list
  // tells these apart by `listing`.
  const folders = listing?.ok ? listing.hang.filter(({ loai }) => loai === "thu-muc") : [];
  // The top of Drive is put before the trail, so `depth` counts the folders to keep: with A and B
  // open, the top gives `slice(0, 0)`, nothing, and A gives `slice(0, 1)`, A alone.
  return (
    <div className="drive-folders">
      <nav className="trail">
        {[{ id: "", ten: texts.driveTop }, ...trail].map(({ id, ten }, depth) => (
          <Button key={id} look="quiet" small onClick={() => onGo(trail.slice(0, depth))}>
            {ten}
          </Button>
        ))}
      </nav>
      <ul>
        {folders.map(({ id, ten }) => (
          <li key={id}>
            <Button look="quiet" icon="folder" onClick={() => onGo([...trail, { id, ten }])}>
              {ten}
            </Button>
          </li>
        ))}
        {!folders.length && (
          <li className="drive-note">
            {!listing ? texts.loading : listing.ok ? texts.noFolders : listing.error}
          </li>
        )}
      </ul>
    </div>
  );
}
