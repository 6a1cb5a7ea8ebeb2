/*
 * Lists the atlas organs of the chosen sex whose names match the search, and lets the user add
 * them one at a time or ask for the whole filtered list to be downloaded. Download states come
 * from a status query on opening and from progress events afterwards, both merged into one map by
 * organ id. Adding an organ fetches it with `fromAtlas` and hands the result to `add`, while two
 * id lists record what is under way and what has arrived. This work runs through `attempt`, so a
 * failure appears in the dialog.
 */
import { useEffect, useState } from "react";
import type { OrganProgress } from "../../../../bridge/records/threed.ts";
import { withoutAccents } from "../../../../main/common/without-accents.ts";
import {
  type ReferenceOrgan,
  referenceOrgans,
  type Sex,
} from "../../../../main/threed/organs/table.ts";
import { Button, Segments, Spinner } from "../../../../ui/index.ts";
import { commonTexts, say } from "../../common/index.ts";
import { accepted, tavri } from "../tavri.ts";
import { fromAtlas } from "./add-model.ts";
import { SourceDialog, type SourceProps, SourceRow, useProblem } from "./source-dialog.tsx";

const sexes = [
  { value: "female", label: say("Nữ", "Female") },
  { value: "male", label: say("Nam", "Male") },
] as const;

const stateTexts = {
  absent: say("Cần tải về", "To be downloaded"),
  start: commonTexts.loading,
  done: say("Đã có trên máy", "On this computer"),
  error: say("Chưa tải được", "Not downloaded"),
};

/** The organs of the atlas, which can be fetched ahead of a lesson. It stays open: a body has many. */
export function OrgansDialog({ add, onClose }: SourceProps) {
  const [problem, attempt] = useProblem();
  const [words, setWords] = useState("");
  const [sex, setSex] = useState<Sex>("female");
  // An id missing here is shown as "absent".
  const [states, setStates] = useState<Partial<Record<string, OrganProgress["state"]>>>({});
  // Ids whose adding is under way; a further click on such a row is ignored.
  const [coming, setComing] = useState<readonly string[]>([]);
  const [added, setAdded] = useState<readonly string[]>([]);

  useEffect(() => {
    void attempt(async () => {
      const { cached } = await tavri.organs.status();
      // `known` is spread last, so a progress event that came before this answer wins over the
      // cached "done".
      setStates(known => ({
        ...Object.fromEntries(Object.keys(cached).map(id => [id, "done"])),
        ...known,
      }));
    });
    // What `onProgress` returns becomes the effect's clean-up, which React runs when the dialog
    // goes away.
    return tavri.organs.onProgress(({ organId, state }) =>
      setStates(known => ({ ...known, [organId]: state })),
    );
  }, [attempt]);

  const take = async (organ: ReferenceOrgan) => {
    setComing(ids => [...ids, organ.id]);
    // The id leaves `coming` on success and failure alike, so a failed organ can be tried again; a
    // rejection skips `setAdded` below.
    await fromAtlas(organ)
      .then(add)
      .finally(() => setComing(ids => ids.filter(id => id !== organ.id)));
    setAdded(ids => [...ids, organ.id]);
  };
  const nameOf = ({ label, labelVi }: ReferenceOrgan) => say(labelVi, label);
  const organs = referenceOrgans.filter(
    organ => organ.sex === sex && withoutAccents(nameOf(organ)).includes(withoutAccents(words)),
  );
  // Asks for the filtered organs, so the search and the sex also narrow the download.
  const fetchAhead = async () =>
    accepted(await tavri.organs.prefetch({ organIds: organs.map(({ id }) => id) }));
  return (
    <SourceDialog
      {...{ problem, onClose }}
      title={say("Cơ quan của người", "Human organs")}
      onSearch={setWords}
      filter={
        <Segments label={say("Giới tính", "Sex")} value={sex} options={sexes} onChange={setSex} />
      }
      action={
        <Button icon="download" disabled={organs.length === 0} onClick={() => attempt(fetchAhead)}>
          {say("Tải trước tất cả", "Download all ahead")}
        </Button>
      }
    >
      {organs.map(organ => (
        <SourceRow
          key={organ.id}
          name={nameOf(organ)}
          about={
            added.includes(organ.id)
              ? say("Đã thêm vào dự án", "Added to the project")
              : stateTexts[states[organ.id] ?? "absent"]
          }
        >
          {states[organ.id] === "start" && <Spinner label={commonTexts.loading} />}
          <Button small onClick={() => coming.includes(organ.id) || attempt(() => take(organ))}>
            {say("Thêm", "Add")}
          </Button>
        </SourceRow>
      ))}
    </SourceDialog>
  );
}
