update or fail t not indexed set a = a & 1 where b in (select a from u) order by c limit 1, 2
