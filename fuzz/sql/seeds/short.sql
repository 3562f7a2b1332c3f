select a + b * c, a || 'b', not a isnull from t -- c
