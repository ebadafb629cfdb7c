const MARK = '.mermaid';

/** Draws the diagrams that a text holds. The renderer is large and loads with the first one. */
export async function drawDiagrams(root: HTMLElement): Promise<void> {
  const nodes = root.querySelectorAll<HTMLElement>(MARK);
  if (!nodes.length) return;
  const { default: mermaid } = await import('mermaid');
  mermaid.initialize({
    startOnLoad: false,
    securityLevel: 'strict',
    theme: 'default',
    fontFamily: 'Arial',
    flowchart: { curve: 'linear', padding: 20, wrappingWidth: 100 },
  });
  await mermaid.run({ nodes, suppressErrors: true });
}
