import type { en } from "./en.ts";

export const pt: typeof en = {
  filterSpreadsheets: "Planilhas",
  filterXlsx: "Pastas de trabalho do Excel",
  filterXlsm: "Pastas de trabalho do Excel habilitadas para macro",
  errNotLoggedIn:
    "Você não entrou no Dunmo: clique em “Entrar no Dunmo” abaixo, entre e tente novamente",
  errNoApiKey: "Nenhuma chave de API configurada para {provider}",
  errNoModel: "Nenhum nome de modelo configurado",
  errImgAbsPath: "O caminho da imagem deve ser absoluto.",
  errImgNotFound: "Arquivo de imagem não encontrado: {path}",
  errImgTooLarge20: "A imagem excede 20 MB e não pode ser inserida.",
  errImgBadType: "O arquivo não é uma imagem PNG/JPEG/GIF.",
  errDiskChanged: "A pasta de trabalho foi alterada no disco depois de aberta — use Salvar como.",
  autosaveFoundBody:
    "Há alterações não salvas da sua última sessão. Restaurar a versão salva automaticamente? Salvar após a restauração substitui o arquivo original.",
  menuFile: "Arquivo",
  menuOpenWorkbook: "Abrir pasta de trabalho…",
  menuSaveAs: "Salvar como…",
  menuExportPdf: "Exportar PDF…",
  menuClose: "Fechar",
  menuQuit: "Sair",
  menuEdit: "Editar",
  menuUndo: "Desfazer",
  menuRedo: "Refazer",
  closeUnsavedMsg: "Alterações não salvas: {count}",
  closeUnsavedDetail: "Suas alterações serão perdidas se você fechar sem salvar.",
  csvSaveAsNotice:
    "Arquivos CSV não mantêm a formatação — salvar como .xlsx mantém todas as suas alterações.",
  menuExportCsv: "Exportar CSV…",
  filterCsv: "CSV (separado por vírgulas)",
  csvFormulaLossMsg: "Esta planilha contém fórmulas que o CSV não pode manter.",
  csvFormulaLossDetail:
    "O CSV mantém apenas valores — as fórmulas são substituídas pelos resultados atuais e a formatação é perdida.",
  csvKeepXlsxBtn: "Salvar como .xlsx",
  csvContinueBtn: "Continuar como CSV",
  csvActiveSheetOnlyNotice:
    "Arquivos CSV contêm uma única planilha — apenas a planilha ativa “{name}” será exportada.",
  csvKeepFormatMsg: "Continuar salvando no formato CSV?",
  csvKeepFormatDetail:
    "O CSV mantém apenas os valores de uma planilha — fórmulas, formatação e outras planilhas não são salvas no arquivo .csv.",
};
