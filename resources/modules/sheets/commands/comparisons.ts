import { textsOf } from "../../common/index.ts";

/** The tests against one value, which filters, validations and conditional formats all offer. */
export const comparisons = textsOf({
  lessThan: ["Nhỏ hơn", "Less than"],
  lessThanOrEqual: ["Nhỏ hơn hoặc bằng", "Less than or equal to"],
  greaterThan: ["Lớn hơn", "Greater than"],
  greaterThanOrEqual: ["Lớn hơn hoặc bằng", "Greater than or equal to"],
  equal: ["Bằng", "Equal to"],
  notEqual: ["Khác", "Not equal to"],
});

export const testTexts = textsOf({
  condition: ["Điều kiện", "Condition"],
  between: ["Trong khoảng", "Between"],
  contains: ["Có chứa", "Contains"],
  value: ["Giá trị", "Value"],
  upTo: ["Đến", "Up to"],
});
