/*
 * Draws the separators in front of a message, the day before the topic. The day comes from
 * comparing the message with the one before it, the topic from the message alone.
 */
import type { ChatMessage } from "../../bridge/records/index.ts";
import { fillPlaceholder, useI18n } from "../i18n/index.ts";
import { type DayMarker, dayMarkerOf } from "./day-marker.ts";

/** What stands between two messages: a new day, and then a new topic. */
export function ThreadMarkers({
  previous,
  message,
}: {
  /**
   * Timeline hands over the neighbour in the whole thread, even when that one is not drawn itself.
   */
  previous?: ChatMessage;
  message: ChatMessage;
}) {
  const { t } = useI18n();
  // One moment serves both day lookups, so their keys can be compared.
  const now = new Date();
  const day = dayMarkerOf(message.tai_luc, now);
  const isNewDay = day && day.key !== dayMarkerOf(previous?.tai_luc, now)?.key;
  const opensTopic = message.role === "user" && message.mo_chu_de;

  const dayText = (marker: DayMarker) => {
    if (marker.loai !== "ngay")
      return t(marker.loai === "hom-nay" ? "mocNgayHomNay" : "mocNgayHomQua");
    const text = fillPlaceholder(t("mocNgayNgay"), "{ngay}", marker.ngay);
    return fillPlaceholder(text, "{thang}", marker.thang);
  };
  return (
    <>
      {isNewDay && <Marker kind="day">{dayText(day)}</Marker>}
      {opensTopic && <Marker kind="topic">{message.meta?.ten_chu_de || t("chuDeMoi")}</Marker>}
    </>
  );
}

/**
 * The children are a plain string because they are also the label.
 */
const Marker = ({ kind, children }: { kind: "day" | "topic"; children: string }) => (
  // biome-ignore lint/a11y/useSemanticElements: a rule could not hold the text
  <div role="separator" aria-label={children} className={`marker marker-${kind}`}>
    <span>{children}</span>
  </div>
);
