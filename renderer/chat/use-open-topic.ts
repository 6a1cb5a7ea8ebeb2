import { useEffect, useState } from "react";
import { tavri } from "../bridge.ts";
import { useAppValue } from "../store/index.ts";

/** The name of the topic that the next message falls into, when it has one. */
export function useOpenTopic(): string | undefined {
  const [name, setName] = useState<string>();
  const streaming = useAppValue(state => state.streaming);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a turn that begins or ends may change the topic
  useEffect(() => {
    let latest = 0;
    const read = async () => {
      const mine = ++latest;
      const topic = await tavri()
        ?.chuDe.dangMo()
        .catch(() => null);
      if (mine === latest) setName(topic?.ten || undefined);
    };
    void read();
    window.addEventListener("tavri-chu-de", read);
    return () => {
      latest = -1;
      window.removeEventListener("tavri-chu-de", read);
    };
  }, [streaming]);
  return name;
}
