const MARK = '.mermaid';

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
  } catch (error) {
    // The diagram's text still says what it would have shown.
    console.warn('drawDiagrams() =>', error);
  } finally {
    for (const node of nodes) node.classList.add('drawn');
  }
}
