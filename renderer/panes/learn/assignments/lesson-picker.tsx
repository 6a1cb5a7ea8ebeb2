/*
 * Lets the user narrow a large catalogue of lessons and hands the key of the chosen one to the
 * parent. The form edits one filter object, and each new object starts a fresh reading that asks
 * the source for page after page. Every report goes into state, so the list grows while later
 * pages are still on their way. The choice is not kept here: it comes in as a value and goes out
 * through a callback, so it outlasts a change of filter.
 */
import { useEffect, useState } from "react";
import {
  Button,
  Cell,
  Labelled,
  Notice,
  RowList,
  Select,
  Spinner,
  TextField,
} from "../../../../ui/index.ts";
import { Form, Problem, useText } from "../../common/index.ts";
import type { LearnCatalogPage, LearnClass, LearnLesson } from "../records.ts";
import type { LessonFilter } from "../source.ts";
import { useLearn } from "../state.tsx";
import { type Catalogue, readCatalogue } from "./catalogue.ts";

/**
 * Grades 1 to 12 fill the grade choice until a page brings grades of its own.
 */
const allGrades = Array.from({ length: 12 }, (_, index) => index + 1);
/**
 * Reads the same field that onSelect reports, so a chosen key can be matched to its row.
 */
const keyOf = (lesson: LearnLesson) => lesson.khoaBai;

/** Reads the catalogue for each new filter, also one that equals the last. The old list stays until a page comes. */
function useCatalogue(filter: LessonFilter): Catalogue {
  const { source } = useLearn();
  const [catalogue, setCatalogue] = useState<Catalogue>({ isLoading: true });
  useEffect(() => {
    // Each run of the effect has its own flag, so a cleanup stops only the reading that run began.
    let isWanted = true;
    // Keeps the page but drops the error and the stale mark, which belonged to the reading before.
    setCatalogue(({ page }) => ({ page, isLoading: true }));
    void (async () => {
      // A failed request arrives as a last report with `error` set, so this loop needs no catch.
      for await (const progress of readCatalogue(offset => source.taiKhoaBai(filter, offset))) {
        // Returning here also closes the generator, so no further page is asked for. A request
        // already under way still finishes, but its page is dropped.
        if (!isWanted) return;
        setCatalogue(progress);
      }
    })();
    return () => {
      isWanted = false;
    };
  }, [source, filter]);
  return catalogue;
}

interface PickerProps {
  /** The key of the chosen lesson. */
  value: string;
  onChange: (key: string) => void;
}

/** Finds a lesson for a class among tens of thousands. */
export function LearnLessonPicker({ lop, ...choice }: PickerProps & { lop: LearnClass }) {
  const t = useText();
  // Read from the class only on the first render; the parent mounts a new picker for another
  // class. `monLop` has no control in the form and so stays as it was set.
  const [filter, setFilter] = useState<LessonFilter>({
    khoi: String(lop.khoi ?? ""),
    mon: "",
    monLop: lop.mon,
    q: "",
  });
  // Kept apart from the filter, or every keystroke would start a reading. Only sending the form
  // copies it there; changing a grade or subject keeps the last text that was sent.
  const [search, setSearch] = useState("");
  const { page, isLoading, isStale, error } = useCatalogue(filter);

  const all = { value: "", label: t("learnLessonFilterAll") };
  const grades = (page?.boLoc.khoi.length ? page.boLoc.khoi : allGrades).map(grade => ({
    value: String(grade),
    label: grade,
  }));
  const subjects = (page?.boLoc.mon ?? []).map(({ ma, ten, soBai }) => ({
    value: ma,
    label: `${ten} (${soBai})`,
  }));
  // The page holds the lessons of all pages so far, so `n` is a running total: pages of 50 and 50
  // show 100.
  const progress = page
    ? t("learnLessonLoadingMore", { n: page.khoaBai.length })
    : t("learnLessonLoading");

  // An error after the first page leaves the lessons already read on screen below the message.
  // Once reading ends, `hop` is compared with what was loaded: 5000 against 4000 warns that the
  // list is cut, as can happen at the cap of 20 pages.
  return (
    <>
      <h3>{t("learnLessonPick")}</h3>
      <Form
        className="pane-fields learn-filters"
        onSend={() => setFilter({ ...filter, q: search })}
      >
        <Labelled label={t("learnLessonFilterGrade")}>
          <Select
            label={t("learnLessonFilterGrade")}
            value={filter.khoi}
            options={[all, ...grades]}
            onChange={khoi => setFilter({ ...filter, khoi })}
          />
        </Labelled>
        <Labelled label={t("learnLessonFilterSubject")}>
          <Select
            label={t("learnLessonFilterSubject")}
            value={filter.mon}
            options={[all, ...subjects]}
            onChange={mon => setFilter({ ...filter, mon })}
          />
        </Labelled>
        <TextField
          label={t("learnLessonSearch")}
          maxLength={100}
          value={search}
          onChange={event => setSearch(event.target.value)}
        />
        <Button type="submit" icon="search">
          {t("learnLessonSearchBtn")}
        </Button>
      </Form>
      <Problem text={error && `${t("learnLessonListFailed")} ${error}`} />
      {page && <Lessons page={page} {...choice} />}
      {isLoading ? (
        <p className="pane-row pane-note">
          <Spinner label={t("learnLessonLoading")} />
          {progress}
        </p>
      ) : (
        page && (
          <p className="pane-note">
            {page.hop} {t("learnLessonMatchUnit")} {t("learnLessonOfTotal")} {page.tong} ·{" "}
            {t("learnLessonSource")} <code>{page.nguon}</code>
          </p>
        )
      )}
      {isStale && <Notice tone="warning">{t("learnLessonStale")}</Notice>}
      {!isLoading && page && page.hop > page.khoaBai.length && (
        <Notice tone="warning">{t("learnLessonCut")}</Notice>
      )}
    </>
  );
}

function Lessons({ page, value, onChange }: PickerProps & { page: LearnCatalogPage }) {
  const t = useText();
  // Returns before the list is built, since the list takes its subject from the first lesson.
  if (page.khoaBai.length === 0) return <p>{t("learnLessonNone")}</p>;
  return (
    <RowList
      className="learn-lessons"
      label={t("learnLessonPick")}
      subject={page.khoaBai[0]}
      items={page.khoaBai}
      keyOf={keyOf}
      rowHeight={32}
      selected={value || undefined}
      onSelect={lesson => onChange(lesson.khoaBai)}
    >
      {({ tieuDe, khoaBai, khoi, soCau }) => (
        <>
          <Cell title={tieuDe}>{tieuDe}</Cell>
          <Cell className="pane-note">
            <code>{khoaBai}</code>
          </Cell>
          <Cell className="pane-note">
            {khoi === null ? t("learnLessonNoGrade") : `${t("learnGradeShort")} ${khoi}`} · {soCau}{" "}
            {t("learnLessonQuestionsUnit")}
          </Cell>
        </>
      )}
    </RowList>
  );
}
