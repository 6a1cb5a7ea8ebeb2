/*
 * Supplies the Japanese texts for slide dialogs, warnings, labels and page errors under the keys
 * of the English table. English serves as a type only and is not loaded at run time through this
 * import. As the strings are complete sentences with their own word order, a name in braces may
 * stand at another point than in English, but its spelling must stay the same.
 */
import type { en } from "./en.ts";

/**
 * Brackets in running text are full-width, as in （{codec}）, while the braces and the name inside
 * must stay ASCII; full-width braces would no longer be a placeholder. Quotations use 「」, so
 * 「{name}」 fits in a double-quoted literal without escapes. Latin words and digits are set off by
 * a space, as in "3D モデル" and "30 秒". With max 4, errIndexRange ends in （0-4）.
 */
export const ja: typeof en = {
  dlgInsertImage: "画像の挿入",
  filterImages: "画像",
  dlgInsertVideo: "ビデオの挿入",
  dlgInsertAudio: "オーディオの挿入",
  filterVideo: "ビデオ",
  filterAudio: "オーディオ",
  dlgInsert3d: "3D モデルの挿入",
  filter3d: "3D モデル",
  freezeTitle: "ページが応答しません",
  freezeBody:
    "プレゼンテーションのページが応答を停止しました。このまま待つか、強制的に再読み込みできます（現在のセッションから復元され、失われるのは最大で直近 30 秒の変更です）。診断情報は記録されました。",
  freezeWait: "待機",
  freezeReload: "強制再読み込み",
  dlgPickExportDir: "エクスポート先フォルダーの選択",
  btnExport: "エクスポート",
  dlgExportPdf: "PDF としてエクスポート",
  untitledDeck: "無題のプレゼンテーション",
  untitledDraft: "無題のプレゼンテーション",
  closeUnsavedMsg: "このプレゼンテーションには未保存の変更があります。",
  mediaUnsupportedTitle: "このビデオはアプリ内で再生できない可能性があります",
  mediaNoAudioBody:
    "ビデオの音声コーデック（{codec}）は内蔵プレーヤーでサポートされていないため、アプリ内では音が出ません。ファイルはそのまま埋め込まれ、エクスポート後は PowerPoint で正常に再生されます。",
  mediaAviBody:
    "AVI 形式は内蔵プレーヤーでサポートされていないため、アプリ内では再生できません。ファイルはそのまま埋め込まれ、エクスポート後は PowerPoint で再生できます。",
  legacyPptTitle: "旧形式の .ppt は開けません",
  legacyPptBody:
    "これは PowerPoint 97-2003（.ppt）のバイナリファイルです。対応しているのは .pptx のみです。PowerPoint/WPS/Keynote で開いて「.pptx として保存」してから、もう一度お試しください。",
  legacyPptOk: "OK",
  encryptedPptxTitle: "パスワードで保護されたファイルは開けません",
  encryptedPptxBody:
    "このファイルは暗号化された Office 文書です。パスワードで保護されたファイルにはまだ対応していません。PowerPoint で開いてパスワードを解除し（ファイル → 情報 → プレゼンテーションの保護）、保存してからもう一度お試しください。",
  chartSimplifyTitle: "編集するとこのグラフは簡略化されます",
  chartSimplifyBody:
    "このグラフは外部ファイルのものです。編集するとこのアプリのモデルで再構築され、表示形式、近似曲線、誤差範囲、データ要素ごとのスタイルなどの細かい書式は失われます。その後、PowerPoint ではデータを編集できなくなります。",
  chartSimplifyOk: "編集する",
  labelTextBox: "テキスト ボックス",
  labelShape: "図形",
  labelPicture: "図",
  labelGroup: "グループ",
  labelTable: "表",
  labelChart: "グラフ",
  labelObject: "オブジェクト",
  schemeThemeDefault: "テーマの既定",
  schemeColorful: "カラフル",
  schemeColorful2: "カラフル 2",
  schemeMono: "モノクロ {n}",
  errNoDeckAppend:
    '追加先のプレゼンテーションがありません（セッションなし）。mode:"replace" で最初のページを生成するか、標準のツールでページを追加してください。',
  errAppendFailed: "追加に失敗しました: {reason}",
  errPartialAppend: "一部のページを追加できませんでした: {reason}",
  errMergeFailed: "スライドを結合できませんでした（1 ページの pptx に有効なスライドがありません）",
  errNoDeckReplace:
    "プレゼンテーションが開かれていないため（セッションなし）、ページを作り直せません。",
  errNoDeckInsert:
    "プレゼンテーションが開かれていないため（セッションなし）、ページを挿入できません。",
  errIndexRange: "atIndex が範囲外です（0-{max}）",
  errReplaceNeedsOne: "replace_at モードには HTML ページがちょうど 1 つ必要です",
  errInsertNeedsOne: "insert_at モードには HTML ページがちょうど 1 つ必要です",
  errReplaceFailed: "ページの置き換えに失敗しました（古いページの移動または削除でエラー）",
  errInsertFailed: "ページの挿入に失敗しました（新しいページの移動でエラー）",
  errUnknown: "不明なエラー",
  errTplNameInvalid: "テンプレート名が無効です",
  errTplMissing: "テンプレート「{name}」は存在しません",
  errTplNoSkill: "テンプレート「{name}」には有効な Style Skill がありません",
};
