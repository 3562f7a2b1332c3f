create temp table if not exists n(id integer, a varchar(1, 2) not null default (-1) collate nocase references t(a) on delete set null deferrable initially deferred, constraint k primary key(id autoincrement), unique(a) on conflict fail, check(a));
create unique index j on t(lower(a) desc) where b; create view v(x) as select load_extension('a', 'b');
create trigger r after update of a on main.t for each row when new.a begin delete from u; select case when 1 then raise(abort, 'no') end; end;
create virtual table f using fts4(a, matchinfo=fts3); alter table t add column d; drop view if exists v;
