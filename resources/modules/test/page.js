// Stands in for a document editor: a text that can be unsaved, and an agent that repeats what it is asked.
const { agent, test } = window.tavri;
const seen = document.querySelector("output");

const path = new URLSearchParams(location.search).get("path");

if (path) document.querySelector("h1").textContent = path;
document.querySelector("textarea").addEventListener("input", () => test.unsaved());

agent.onAsk(({ requestId, text, conversationId }) => {
  const answer = (event, data) => agent.answer({ requestId, event, data });
  answer("delta", { text: `Bạn hỏi: ${text}` });
  answer("done", { message_id: "m1", conversation_id: conversationId, title: "Tài liệu thử" });
});
agent.onCancel(requestId => {
  seen.textContent = `dừng ${requestId}`;
});
agent.onNavigate(place => {
  seen.textContent = `tới ${place}`;
});
