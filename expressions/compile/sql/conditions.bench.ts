import { sampleLibrary } from 'expressions/testing/sample-library'
import { openTestDb } from 'server/db/testing'
import { bench, describe } from 'vitest'
import { createSqlCompiler } from './index'

const db = await openTestDb()
await db.rows(`
  insert into applications.docs (id, owner_business_id, type, name, attributes)
  select id, 7, 'employees', 'Employee ' || id, jsonb_build_object('customFields', jsonb_build_object('city', 'City ' || id % 50))
  from generate_series(1, 1000) as id`)
await db.rows(`
  insert into applications.docs (id, owner_business_id, type, attributes)
  select id, 7, 'orders', jsonb_build_object('customFields', jsonb_build_object(
    'employeeId', jsonb_build_array(id % 1000 + 1),
    'lines', jsonb_build_array(jsonb_build_object('item', 'bolt', 'qty', id % 7), jsonb_build_object('item', 'rope', 'qty', id % 100))))
  from generate_series(1001, 101000) as id`)
await db.rows('analyze applications.docs')

const compare = (text: string, byHand: string) =>
  describe(`100,000 records: ${text}`, () => {
    const [{ dbExpr }] = createSqlCompiler(sampleLibrary)(text, { doctypeId: 'orders' }, { businessId: 7 })
    const count = (condition: string) =>
      db.rows(`select count(*) from applications.docs as doc where owner_business_id = 7 and type = 'orders' and ( ${condition} )`)
    bench('compiled condition', async () => void (await count(dbExpr)), { iterations: 5, time: 500 })
    bench('SQL written by hand', async () => void (await count(byHand)), { iterations: 5, time: 500 })
  })

compare(
  'employeeId[0].city == "City 7"',
  `(attributes->'customFields'->'employeeId'->>0)::bigint in (
    select id from applications.docs where owner_business_id = 7 and type = 'employees' and attributes->'customFields'->>'city' = 'City 7')`,
)
compare(
  'some(lines, [line], line.item == "rope" and line.qty > 95)',
  `exists (select from jsonb_array_elements(attributes->'customFields'->'lines') as line
    where line->>'item' = 'rope' and (line->>'qty')::numeric > 95)`,
)
