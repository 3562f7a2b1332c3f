insert or ignore into t as n(a, b) values (1, 2) on conflict(a) where b do update set (b, c) = (excluded.b, 3) where n.c
