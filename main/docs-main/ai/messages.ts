import { currentLanguage, makeTranslator } from "../../common/translator.ts";

const tables = {
  en: {
    errNotLoggedIn: "Not signed in to Dunmo: click “Sign in to Dunmo” below, sign in, then retry",
    errNoApiKey: "No API key configured for {provider}",
    errNoModel: "No model name configured",
  },
  vi: {
    errNotLoggedIn: 'Chưa đăng nhập Dunmo: bấm "Đăng nhập Dunmo" bên dưới, đăng nhập rồi thử lại',
    errNoApiKey: "Chưa cấu hình khoá API cho {provider}",
    errNoModel: "Chưa cấu hình tên mô hình",
  },
  zh: {},
};

const translate = makeTranslator(tables);

/** Why no model can be asked, in the language of the main process. */
export function aiText(key: keyof typeof tables.en, values?: Record<string, unknown>): string {
  return translate(currentLanguage(), key, values);
}
