/** Runs in the web page, and gives how many frames it has made. */
export function scrollFor(ms: number): Promise<number> {
  return new Promise((done) => {
    const started = performance.now();
    let frames = 0;
    const step = (now: number) => {
      frames += 1;
      const isAtEnd = scrollY + innerHeight >= document.documentElement.scrollHeight - 10;
      scrollTo(0, isAtEnd ? 0 : scrollY + 6);
      if (now - started < ms) requestAnimationFrame(step);
      else done(frames);
    };
    requestAnimationFrame(step);
  });
}
