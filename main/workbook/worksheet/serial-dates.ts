import { childXml } from "../../common/xml/patch.ts";
import { isOn } from "../package/elements.ts";

/** In milliseconds. */
export const dayLength = 86_400_000;

/** Whether a workbook counts its days from 1904. */
export const countsFrom1904 = (workbookXml: string) =>
  isOn(childXml(workbookXml, "workbookPr"), "date1904");

/** The moment that a cell's 0 stands for. */
export const serialEpoch = (date1904: boolean) =>
  date1904 ? Date.UTC(1904, 0, 1) : Date.UTC(1899, 11, 30);

/** By how much the number of a day is smaller in a workbook that counts from 1904. */
export const daysTo1904 = (serialEpoch(true) - serialEpoch(false)) / dayLength;
