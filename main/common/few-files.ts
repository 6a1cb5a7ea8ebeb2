const most = 32;
let open = 0;
const waiting: (() => void)[] = [];

/** Runs work that holds a file open when few enough others do: a system lets a program open only so many. */
export async function withFewFiles<T>(work: () => Promise<T>): Promise<T> {
  if (open >= most) await new Promise<void>(resolve => waiting.push(resolve));
  else open++;
  try {
    return await work();
  } finally {
    const next = waiting.shift();
    if (next) next();
    else open--;
  }
}
