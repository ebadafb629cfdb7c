const MARK = '.mermaid';

/** A drawing says what it holds, and one that is wider than its place can be scrolled by the keys. */
function describe(drawing: HTMLElement): void {
  const words = [...drawing.querySelectorAll('.nodeLabel, .edgeLabel')].map(({ textContent }) =>
    textContent.trim(),
  );
  drawing.querySelector('svg')?.setAttribute('aria-label', [...new Set(words)].filter(Boolean).join(', '));
  drawing.tabIndex = 0;
}

/** Draws the diagrams that a text holds. The renderer is large and loads with the first one. */
export async function drawDiagrams(root: HTMLElement): Promise<void> {
  const nodes = root.querySelectorAll<HTMLElement>(MARK);
  if (!nodes.length) return;
  try {
    const { default: mermaid } = await import('mermaid');
    mermaid.initialize({
      startOnLoad: false,
      securityLevel: 'strict',
      theme: document.documentElement.classList.contains('palette-dark') ? 'dark' : 'default',
      fontFamily: 'Arial',
      flowchart: { curve: 'linear', padding: 20, wrappingWidth: 100 },
    });
    await mermaid.run({ nodes });
    nodes.forEach(describe);
  } catch (error) {
    // The diagram's text still says what it would have shown.
    console.warn('drawDiagrams() =>', error);
  } finally {
    for (const node of nodes) node.classList.add('drawn');
  }
}
