-- The demo database: a small bookshop. All names are invented, and every build makes the same rows.
BEGIN;

CREATE TABLE authors(
  id INTEGER PRIMARY KEY,
  name TEXT NOT NULL,
  country TEXT,
  born DATE);

CREATE TABLE books(
  id INTEGER PRIMARY KEY,
  author_id INTEGER NOT NULL REFERENCES authors(id),
  title TEXT NOT NULL,
  published INTEGER,
  price NUMERIC(8, 2) NOT NULL CHECK(price >= 0),
  in_stock INTEGER NOT NULL DEFAULT 0,
  summary TEXT);

CREATE TABLE customers(
  id INTEGER PRIMARY KEY,
  name TEXT NOT NULL,
  city TEXT,
  email TEXT UNIQUE,
  newsletter BOOLEAN NOT NULL DEFAULT 0);

CREATE TABLE orders(
  id INTEGER PRIMARY KEY,
  customer_id INTEGER NOT NULL REFERENCES customers(id),
  ordered DATETIME NOT NULL DEFAULT CURRENT_TIMESTAMP,
  shipped DATE);

CREATE TABLE order_lines(
  order_id INTEGER NOT NULL REFERENCES orders(id) ON DELETE CASCADE,
  book_id INTEGER NOT NULL REFERENCES books(id),
  quantity INTEGER NOT NULL CHECK(quantity > 0),
  price NUMERIC(8, 2) NOT NULL,
  PRIMARY KEY(order_id, book_id)) WITHOUT ROWID;

CREATE INDEX books_by_author ON books(author_id);
CREATE INDEX orders_by_customer ON orders(customer_id, ordered);

CREATE VIEW order_totals AS
SELECT o.id, c.name AS customer, o.ordered, round(sum(l.quantity * l.price), 2) AS total
FROM orders o JOIN customers c ON c.id = o.customer_id JOIN order_lines l ON l.order_id = o.id
GROUP BY o.id;

CREATE VIEW bestsellers AS
SELECT b.title, a.name AS author, sum(l.quantity) AS sold
FROM books b JOIN authors a ON a.id = b.author_id JOIN order_lines l ON l.book_id = b.id
GROUP BY b.id
ORDER BY sold DESC;

INSERT INTO authors VALUES
  (1, 'Ilse Marrow', 'Austria', '1948-03-11'),
  (2, 'Tomé Valadares', 'Portugal', '1961-10-02'),
  (3, 'Noor Haddix', 'Canada', '1979-06-24'),
  (4, 'Sunniva Røkke', 'Norway', '1985-01-30'),
  (5, 'Kenji Aldermoor', 'Japan', '1972-08-17'),
  (6, 'The Harbour Collective', NULL, NULL);

INSERT INTO books VALUES
  (1, 1, 'The Salt Ledger', 1994, 14.9, 12, 'A clerk finds one entry too many in the accounts of a mine.'),
  (2, 1, 'Winter Timetable', 2003, 12.5, 4, 'Four strangers, one cancelled train.'),
  (3, 2, 'Maps of Small Rivers', 1999, 21, 7, 'Essays on walking upstream.'),
  (4, 2, 'O Farol Apagado', 2011, 16.75, 0, NULL),
  (5, 3, 'A Grammar for Bees', 2015, 18.2, 23, 'What a hive says, and how we came to listen.'),
  (6, 3, 'Nine Kinds of Rain', 2019, 11.99, 31, 'Poems.'),
  (7, 4, 'The Last Ferry North', 2017, 15, 9, 'A detective who cannot swim.'),
  (8, 4, 'Low Sun', 2022, 19.5, 40, 'The detective learns to swim.'),
  (9, 5, 'Paper Engines', 2008, 34, 3, 'Sixty machines to cut out and fold.'),
  (10, 5, 'Tea at the Observatory', 2020, 13.4, 17, NULL),
  (11, 6, 'Soups of the Waterfront', 2013, 24.95, 11, 'Recipes from thirty kitchens.'),
  (12, 6, 'Knots You Will Need', 2016, 9.9, 0, 'Fewer than you think.');

WITH given(n, name) AS (VALUES (0, 'Ada'), (1, 'Bruno'), (2, 'Chloe'), (3, 'Dario'), (4, 'Elif'), (5, 'Femi'),
                               (6, 'Greta'), (7, 'Hugo')),
     family(n, name) AS (VALUES (0, 'Brandt'), (1, 'Castell'), (2, 'Lindqvist'), (3, 'Moreau'), (4, 'Okafor')),
     city(n, name) AS (VALUES (0, 'Lisbon'), (1, 'Malmö'), (2, 'Graz'), (3, 'Lyon'), (4, 'Leeds'), (5, 'Kraków'))
INSERT INTO customers
SELECT 1 + g.n * 5 + f.n, g.name || ' ' || f.name, c.name, lower(g.name || '.' || f.name) || '@example.com',
       (g.n + f.n) % 3 = 0
FROM given g, family f LEFT JOIN city c ON c.n = (g.n * 3 + f.n) % 7;

WITH RECURSIVE counter(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM counter WHERE n < 500)
INSERT INTO orders
SELECT n, 1 + (n * n + n / 3) % 40, datetime('2024-01-02 09:00', (n * 1033) || ' minutes'),
       CASE WHEN n < 490 THEN date('2024-01-04', (n * 1033) || ' minutes') END
FROM counter;

INSERT INTO order_lines
SELECT o.id, b.id, 1 + (o.id + b.id) % 5 / 3, b.price
FROM orders o, books b
WHERE b.id = 1 + o.id % 12 OR (o.id * 7 + b.id * b.id) % (b.id + 9) = 0;

CREATE TRIGGER take_from_stock AFTER INSERT ON order_lines
BEGIN
  UPDATE books SET in_stock = in_stock - NEW.quantity WHERE id = NEW.book_id;
END;

COMMIT;
