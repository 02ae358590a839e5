import type {
  AiAskRequest,
  AiBarCopy,
  AiCaptureRect,
  AiCatalog,
  AiCustomInput,
  AiExplainRequest,
  AiExplainResult,
  AiPlacementResult,
  AiReadResult,
  AiReply,
  AiSaveResult,
  AiSendWarning,
  AiTranscribeRequest,
  AiTranscribeResult,
} from "./ai.ts";
import type { BoardFrame, BoardRosterSnapshot, BoardShortcut, EraserHull } from "./boards.ts";
import { event, message, type Operation, request } from "./channelKinds.ts";
import type { AppConfig, ShareMode } from "./config.ts";
import type { OpenedFile, SaveTarget, TextPart } from "./files.ts";
import type {
  LinkFailure,
  LinkResult,
  SignInk,
  SignPageCopy,
  UploadItem,
  UploadPageCopy,
  ViewerCopy,
} from "./phone.ts";

/** Every way between a board page and the host. The bridge, the host's handlers and the pages all follow it. */
export const channels = {
  quit: message<[]>("app:quit"),
  /** The system asks the program to end: the page saves its work and then calls quit itself. */
  onExitRequested: event<[]>("app:exit-requested"),
  /** The page waits for a person, who can answer or end what holds it up. The program waits for as long as that takes. */
  holdExit: message<[asking: boolean]>("app:hold-exit"),
  /** Hands over parts of the board's text, few enough to go between two frames. */
  boardParts: request<[parts: readonly TextPart[]], void>("board:parts"),
  /** Stores the text that these parts make up, each as it was handed over last. */
  sessionSave: request<[currentIndex: number, keys: readonly string[]], void>("session:save"),
  /** Answers at once, also for a session that takes a while to load. */
  sessionExists: request<[], boolean>("session:exists"),
  /** Whether there is one, which `sessionNext` then hands over from its start. */
  sessionLoad: request<[], boolean>("session:load"),
  sessionNext: request<[], Uint8Array>("session:next"),
  /** Keeps a session that is broken beside the next one. */
  sessionSetAside: request<[], void>("session:set-aside"),
  sessionDelete: request<[], void>("session:delete"),
  saveMeetingPdf: request<[pdf: Uint8Array], string>("meeting:save-pdf"),
  loadPreviewWidth: request<[], number>("meeting:preview-width"),
  savePreviewWidth: request<[width: number], void>("meeting:preview-width-save"),
  showDesktop: message<[]>("app:show-desktop"),
  leaveDesktop: message<[]>("app:leave-desktop"),
  /** The board steps aside or is restored. Pages can't tell by themselves: they count as visible all the time. */
  onDesktop: event<[away: boolean]>("app:desktop"),
  onDesktopReturned: event<[]>("app:desktop-returned"),
  refreshBoards: request<[], BoardRosterSnapshot>("boards:refresh"),
  clearBoardPosition: request<[path: string], boolean>("boards:clear-position"),
  openDeviceTest: request<[], { ok: true } | { ok: false; error: string }>("device-test:open"),
  setBoardPosition: request<[path: string, position: number], boolean>("boards:set-position"),
  pickSave: request<[currentFile: string, boardLabel: string, pdfLabel: string], SaveTarget | null>(
    "board:pick-save",
  ),
  writeSave: request<[path: string, data: string | Uint8Array], void>("board:write-save"),
  /** Like `writeSave`, with the text that these parts make up. */
  writeParts: request<[path: string, keys: readonly string[]], void>("board:write-parts"),
  cancelSave: request<[], void>("board:cancel-save"),
  openBoard: request<
    [currentFile: string, allLabel: string, boardLabel: string, pdfLabel: string],
    OpenedFile | null
  >("board:open"),
  /** Hands over the board that was opened last. */
  openedNext: request<[], Uint8Array>("board:next"),
  loadConfig: request<[], AppConfig>("config:load"),
  saveConfig: request<[patch: Partial<AppConfig>], AppConfig>("config:save"),

  pickFolder: request<[current: string], string | null>("folder:pick"),
  shareStart: request<[pdf: Uint8Array, fileName: string, mode: ShareMode], LinkResult>("share:start"),
  shareProbe: request<[mode: ShareMode], LinkFailure | null>("share:probe"),
  lanAddress: request<[], string | null>("lan:address"),
  shareStop: request<[], void>("share:stop"),
  shareWriteFile: request<[fileName: string, bytes: Uint8Array], string | null>("share:write-file"),
  shareRemoveFile: request<[path: string], void>("share:remove-file"),
  liveStart: request<[mode: ShareMode, language: string, copy: ViewerCopy], LinkResult>("live:start"),
  livePublish: request<[packet: string], void>("live:publish"),
  liveStop: request<[], void>("live:stop"),
  onLiveViewers: event<[count: number]>("live:viewers"),
  /** Viewers lack something of what was published, and can be reached again. */
  onLiveMissed: event<[]>("live:missed"),
  signStart: request<[mode: ShareMode, language: string, copy: SignPageCopy], LinkResult>("sign:start"),
  signStop: request<[], void>("sign:stop"),
  onSignInk: event<[ink: SignInk]>("sign:ink"),
  onSignEnded: event<[]>("sign:ended"),
  copyText: request<[text: string], void>("clipboard:write"),
  uploadStart: request<[copy: UploadPageCopy], LinkResult>("upload:start"),
  uploadStop: request<[], void>("upload:stop"),
  uploadOpenFolder: request<[folder: string], void>("upload:open-folder"),
  onUpload: event<[item: UploadItem]>("upload:received"),
  /** Whether a text or picture from a phone lies on the board now; the phone waits for this. */
  uploadSettled: message<[id: string, placed: boolean]>("upload:settled"),

  onBoardsChanged: event<[snapshot: BoardRosterSnapshot]>("boards:changed"),
  onBoardsFrame: event<[frame: BoardFrame]>("boards:frame"),
  onBoardsHull: event<[hull: EraserHull]>("boards:hull"),
  onBoardsShortcut: event<[shortcut: BoardShortcut]>("boards:shortcut"),
  ackBoardShortcut: message<[deviceIndex: number]>("boards:shortcut-ack"),
  setMeetingPenLamp: message<[lamp: number | null]>("boards:pen-lamp"),
  recordingOpen: request<[extension: ".webm" | ".mp4"], string>("recording:open"),
  recordingWrite: request<[chunk: Uint8Array], void>("recording:write"),
  recordingClose: request<[keep: boolean], string>("recording:close"),
  recordingIndicator: request<[show: boolean], void>("recording:indicator"),

  aiCatalog: request<[], AiCatalog>("ai:catalog"),
  aiSelect: request<[id: string], void>("ai:select"),
  aiSaveCustom: request<[input: AiCustomInput], AiSaveResult>("ai:save-custom"),
  aiDeleteCustom: request<[id: string], void>("ai:delete-custom"),
  aiShown: request<[], boolean>("ai:shown"),
  aiHide: request<[], void>("ai:hide"),
  aiSuspend: request<[], void>("ai:suspend"),
  aiResume: request<[], void>("ai:resume"),
  aiShowPage: request<[address: string], boolean>("ai:show-page"),
  aiOpen: request<[copy: AiBarCopy], boolean>("ai:open"),
  aiCapture: request<[rect: AiCaptureRect], string | null>("ai:capture"),
  aiTranscribe: request<[request: AiTranscribeRequest], AiTranscribeResult>("ai:transcribe"),
  aiTranscribeCancel: request<[], void>("ai:transcribe-cancel"),
  aiExplain: request<[request: AiExplainRequest], AiExplainResult>("ai:explain"),
  aiExplainCancel: request<[], void>("ai:explain-cancel"),
  aiAsk: request<[request: AiAskRequest], boolean>("ai:ask"),
  aiReadReply: request<[], AiReadResult>("ai:read-reply"),
  aiReplyCurrent: request<[id: number], boolean>("ai:reply-current"),
  aiReplyPlaced: request<[id: number, result: AiPlacementResult], void>("ai:reply-placed"),
  onAiReply: event<[reply: AiReply]>("ai:reply"),
  /** For the bar under the chat page. */
  onAiBarCopy: event<[copy: AiBarCopy]>("ai:bar-copy"),
  onAiSendWarning: event<[warning: AiSendWarning]>("ai:send-warning"),
};

type Channels = typeof channels;

/** What a page finds under the global name "api". */
export type BoardApi = { [Name in keyof Channels]: Operation<Channels[Name]> };
