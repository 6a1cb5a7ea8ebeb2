/** The account server's routes that the Learn pane may reach with the teacher's token. */
const LEARN_ROUTES = [
  /^(GET|POST) \/v1\/learn-lop$/,
  /^GET \/v1\/learn-lop\/\d+$/,
  /^POST \/v1\/learn-lop\/\d+\/hoc-sinh$/,
  /^DELETE \/v1\/learn-lop\/\d+\/hoc-sinh\/\d+$/,
  /^(GET|POST) \/v1\/learn-lop\/\d+\/bai-giao$/,
  /^GET \/v1\/learn-bai-giao\/\d+\/(tien-do|bai-nop)$/,
  /^GET \/v1\/learn-bai-nop\/\d+$/,
  /^POST \/v1\/learn-bai-nop\/\d+\/cham$/,
  /^GET \/v1\/learn-khoa-bai$/,
];

/** The only route that takes a query. */
const catalogue = "/v1/learn-khoa-bai";
const LEARN_QUERY_KEYS = ["khoi", "mon", "monLop", "q", "gioiHan", "offset"];

/**
 * Refuses by default: method and route must match a listed pattern exactly.
 */
export function learnRouteAllowed(method: string, path: string): boolean {
  const [route, query, ...more] = path.split("?");
  // A second question mark leaves something in `more`, as "q=a?b" does.
  if (path.includes("#") || more.length) return false;
  if (!LEARN_ROUTES.some(pattern => pattern.test(`${method} ${route}`))) return false;
  // A bare "?" gives an empty query, not an undefined one, and fails as a pair without a value.
  return query === undefined || (route === catalogue && query.split("&").every(isListedPair));
}

function isListedPair(part: string): boolean {
  const [key = "", ...values] = part.split("=");
  // Exactly one equals sign: "q=" passes with an empty value, while "q" and "q=a=b" do not.
  return values.length === 1 && LEARN_QUERY_KEYS.includes(key);
}
