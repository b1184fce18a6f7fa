import { decodeHTML } from 'entities/decode';
import { SaxesParser } from 'saxes';
import { declaredEntities } from './doctype_entities.ts';
import type { RElement } from './node_tree.ts';
import { TreeBuilder } from './tree_builder.ts';

const opsNamespace = 'http://www.idpf.org/2007/ops';

/** The tree of a well-formed document; throws at the first error. */
export function parseXml(text: string): RElement {
  const builder = new TreeBuilder();
  const parser = new SaxesParser({ position: false, xmlns: false });
  let declared: (name: string) => string | undefined = () => undefined;
  let opsPrefix = 'epub';

  parser.ENTITIES = new Proxy(parser.ENTITIES, {
    get: (known, name: string) => known[name] ?? declared(name) ?? htmlEntity(name),
  });
  parser.on('error', (error) => {
    throw error;
  });
  parser.on('doctype', (doctype) => {
    declared = declaredEntities(doctype);
  });
  parser.on('opentag', (tag) => {
    const attributes = tag.attributes;
    for (const name in attributes) {
      if (name.startsWith('xmlns:') && attributes[name] === opsNamespace) opsPrefix = name.slice(6);
      if (opsPrefix !== 'epub' && name.startsWith(`${opsPrefix}:`)) {
        attributes[`epub:${name.slice(opsPrefix.length + 1)}`] = attributes[name]!;
      }
    }
    builder.open(tag.name, attributes);
  });
  parser.on('closetag', () => builder.close());
  parser.on('text', (part) => builder.text(part));
  parser.on('cdata', (part) => builder.text(part));
  parser.write(text).close();
  if (!builder.root) throw new Error('no element in the document');
  return builder.root;
}

function htmlEntity(name: string): string | undefined {
  const source = `&${name};`;
  const value = decodeHTML(source);
  return value === source ? undefined : value;
}
