import type { ReactNode } from 'react';
import css from './Properties.module.css';
import type { AcceptedValues, Property, Table } from './tables';

/** Tables of properties: one for the record itself, and one for each record that it contains. */
export function Properties({ tables }: { tables: readonly Table[] }): ReactNode {
  return tables.map(({ name, path, about, properties }) => (
    <section key={name} id={name} className={css.table}>
      {path && (
        <h3>
          <code>{path}</code>
        </h3>
      )}
      {path && about && <p>{about}</p>}
      {properties.length > 0 ? (
        <table>
          <thead>
            <tr>
              <th>Property</th>
              <th>Takes</th>
              <th>Default</th>
              <th>Follows state</th>
            </tr>
          </thead>
          <tbody>
            {properties.map((property) => (
              <PropertyRow key={property.name} property={property} />
            ))}
          </tbody>
        </table>
      ) : (
        <p>None.</p>
      )}
    </section>
  ));
}

function PropertyRow({ property }: { property: Property }): ReactNode {
  const { name, about, takes, isRequired, fallback, followsState, olderNames } = property;
  // Defaults that are objects aren't shown, because the table of the inner record lists their values.
  const isSimple = fallback !== undefined && typeof fallback !== 'object';
  return (
    <tr>
      <th scope="row">
        {name === '*' ? 'All others' : <code>{name}</code>}
        {isRequired && <em>required</em>}
      </th>
      <td>
        <AcceptedValuesText takes={takes} />
        {about && <p>{about}</p>}
        {olderNames.length > 0 && (
          <p className={css.older}>
            In older documents{' '}
            {olderNames.map((older, index) => (
              <span key={older}>
                {index > 0 && ', '}
                <code>{older}</code>
              </span>
            ))}
          </p>
        )}
      </td>
      <td data-label="Default">{isSimple && <code>{JSON.stringify(fallback)}</code>}</td>
      <td data-label="Follows state">{followsState && 'yes'}</td>
    </tr>
  );
}

/** Shows which values a property accepts, such as "array of color". */
function AcceptedValuesText({ takes }: { takes: AcceptedValues }): ReactNode {
  return (
    <>
      {'array of '.repeat(takes.arrayDepth ?? 0)}
      <TypeText type={takes} />
    </>
  );
}

/** Shows all values of an enumeration. Any other type is shown by its name, with a link to its description. */
function TypeText({ type: { typeName, members, page, table } }: { type: AcceptedValues }): ReactNode {
  if (members)
    return members.map((member) => (
      <code key={member} className={css.member}>
        "{member}"
      </code>
    ));
  if (page) return <a href={`/gallery/${page}`}>{typeName}</a>;
  if (table) return <a href={`#${table}`}>{typeName}</a>;
  return typeName;
}
