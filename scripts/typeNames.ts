import { readFileSync } from 'node:fs';
import { type Plugin, parseSync } from 'vite';

/**
 * A Vite plugin for the names of component types and actions. `import types from './charts/components.ts?types'`
 * returns the keys of the object that this file exports, such as "barChart". So the app knows these names without
 * loading the code of the components.
 */
export function importObjectAsKeyListPlugin(): Plugin {
  return {
    name: 'type-names',
    enforce: 'pre',
    load(id) {
      const [file = '', query] = id.split('?');
      return query === 'types' ? `export default ${JSON.stringify(readExportedKeys(file))}` : undefined;
    },
  };
}

function readExportedKeys(file: string): string[] {
  const { program } = parseSync(file, readFileSync(file, 'utf8'));
  const exported = program.body.find((statement) => statement.type === 'ExportNamedDeclaration')?.declaration;
  const value = exported?.type === 'VariableDeclaration' ? exported.declarations[0]?.init : undefined;
  if (value?.type !== 'ObjectExpression')
    throw new Error(`${file} must export an object of component types or actions.`);
  return value.properties.map((property) => {
    if (property.type === 'Property' && property.key.type === 'Identifier') return property.key.name;
    if (property.type === 'Property' && property.key.type === 'Literal') return String(property.key.value);
    throw new Error(`${file} must write out each name.`);
  });
}
